import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import type { Attachment } from '../../../database/records';
import { t } from '../../../i18n';
import { useTheme } from '../../../theme/ThemeProvider';
import { TilePicture } from './TilePicture';
import type { TileSize } from './tileSize';
import { useKeptFile } from './useKeptFile';

type Props = {
  attachment: Attachment | undefined;
  kind: 'image' | 'video';
  size: TileSize;
  onLongPress: () => void;
};

/** A picture, or a video as a still. */
export function MediaBubble({ attachment, kind, size, onLongPress }: Props) {
  const theme = useTheme();
  const address = useKeptFile(attachment);
  return (
    <Pressable
      aria-label={t('bubble', kind === 'video' ? 'openVideo' : 'openImage')}
      onPress={() =>
        attachment && router.push(`/(app)/media-viewer/${attachment.id}`)
      }
      onLongPress={onLongPress}
      style={[
        styles.tile,
        { height: size.height, backgroundColor: theme.surfaceRaised },
      ]}
    >
      <TilePicture
        address={kind === 'video' ? null : address}
        preview={attachment?.thumbnail ?? null}
      />
      {kind === 'video' && (
        <View style={styles.centre}>
          <View style={styles.play}>
            <Icon name="play" size={26} color="#FFFFFF" />
          </View>
        </View>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  tile: { overflow: 'hidden' },
  centre: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  play: {
    width: 52,
    height: 52,
    alignItems: 'center',
    justifyContent: 'center',
    paddingStart: 3,
    borderRadius: 26,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
});
