import { StyleSheet, Text, View } from 'react-native';

import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { type GifPayload, gifPreview } from '../../../media/gifs';
import { useTheme } from '../../../theme/ThemeProvider';
import { radius } from '../../../theme/tokens';
import { GifPicture } from '../gifs/GifPicture';
import { useIsInSight } from './inSight';

type Props = { message: Message; gif: GifPayload; height: number };

/** Loaded from the provider; it moves while it is seen. */
export function GifBubble({ message, gif: { url, title }, height }: Props) {
  const isResting = !useIsInSight(message);
  const theme = useTheme();
  const preview = gifPreview(url);
  return (
    <View
      role="img"
      aria-label={
        title ? t('bubble', 'gifNamed', { title }) : t('preview', 'gif')
      }
      style={[styles.tile, { height, backgroundColor: theme.surfaceRaised }]}
    >
      {preview && preview !== url && (
        <GifPicture url={preview} isResting={isResting} />
      )}
      <GifPicture url={url} isResting={isResting} />
      <View style={styles.badge}>
        <Text style={styles.letters}>GIF</Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  tile: { overflow: 'hidden' },
  badge: {
    position: 'absolute',
    top: 7,
    start: 7,
    paddingHorizontal: 7,
    borderRadius: radius.pill,
    backgroundColor: 'rgba(0,0,0,0.45)',
    pointerEvents: 'none',
  },
  letters: {
    color: '#FFFFFF',
    fontSize: 10,
    lineHeight: 17,
    fontWeight: '700',
  },
});
