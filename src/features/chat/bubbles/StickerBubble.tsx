import { StyleSheet, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { Waiting } from '../../../components/Waiting';
import type { Attachment, Message } from '../../../database/records';
import { t } from '../../../i18n';
import type { GifPayload } from '../../../media/gifs';
import { useTheme } from '../../../theme/ThemeProvider';
import { GifPicture } from '../gifs/GifPicture';
import { useIsInSight } from './inSight';
import { TilePicture } from './TilePicture';
import { STICKER_SIZE } from './tileSize';
import { useMediaFile } from './useMediaFile';

type FoundProps = { message: Message; gif: GifPayload };

/** One of the provider's, which moves and has its own shape. */
export function GifSticker({ message, gif: { url, title } }: FoundProps) {
  const isResting = !useIsInSight(message);
  return (
    <View
      role="img"
      aria-label={
        title ? t('bubble', 'stickerNamed', { title }) : t('preview', 'sticker')
      }
      style={STICKER_SIZE}
    >
      <GifPicture url={url} fit="contain" isResting={isResting} />
    </View>
  );
}

type Props = { attachment: Attachment | undefined };

/** One that the sender has made of a photo. */
export function OwnSticker({ attachment }: Props) {
  const theme = useTheme();
  const { address, fetching } = useMediaFile(attachment, 'sticker');
  return (
    <View
      role="img"
      aria-label={t('preview', 'sticker')}
      style={[
        styles.sticker,
        address === null && { backgroundColor: theme.surfaceRaised },
      ]}
    >
      {address !== null ? (
        <TilePicture address={address} preview={null} isPreviewSharp />
      ) : fetching === 'failed' ? (
        <Icon name="image-outline" size={34} color={theme.textTertiary} />
      ) : (
        <Waiting />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  sticker: {
    ...STICKER_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 18,
    overflow: 'hidden',
  },
});
