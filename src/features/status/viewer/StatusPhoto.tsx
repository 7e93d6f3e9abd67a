import { Image } from 'expo-image';
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';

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
      <Image
        source={{ uri: address, cacheKey: mediaPath ?? undefined }}
        accessibilityLabel={t('statusViewer', 'photoOf', { name: authorName })}
        accessible
        contentFit="contain"
        cachePolicy="memory-disk"
        loading="eager"
        onDisplay={onDrawn}
        onError={onFailed}
        style={StyleSheet.absoluteFill}
      />
      <StoryOverlays overlays={overlays} {...area} />
    </View>
  );
});
