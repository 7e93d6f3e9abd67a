import { memo } from 'react';
import { View } from 'react-native';

import { ForeignPicture } from '../../../components/ForeignPicture';
import { useTranslation } from '../../../i18n';
import type { ImageSize } from '../../../platform/imageEditor.types';
import { storyArea } from '../composer/storyArea';
import { StoryOverlays } from '../composer/StoryOverlays';
import type { Status } from '../status';

type Props = {
  status: Status;
  address: string;
  room: ImageSize;
  onDrawn: () => void;
  onFailed: () => void;
};

export const StatusPhoto = memo(function StatusPhoto({
  status: { authorName, mediaPath, overlays },
  address,
  room,
  onDrawn,
  onFailed,
}: Props) {
  const { t } = useTranslation();
  const area = overlays.length > 0 ? storyArea(room) : room;
  return (
    <View style={area}>
      <ForeignPicture
        address={address}
        name={mediaPath ?? undefined}
        label={t('statusViewer', 'photoOf', { name: authorName })}
        fit="contain"
        onDrawn={onDrawn}
        onFailed={onFailed}
      />
      <StoryOverlays overlays={overlays} {...area} />
    </View>
  );
});
