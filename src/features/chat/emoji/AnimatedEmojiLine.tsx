import { Image } from 'expo-image';
import { memo, useState, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { useReducedMotion } from '../../../components/useReducedMotion';
import { typography } from '../../../theme/tokens';
import { animatedEmojiUrl } from './animatedEmoji';
import { EmojiGlyph } from './EmojiGlyph';

type Props = {
  emoji: readonly string[];
  /** The size that a person chose for texts in chats. */
  scale?: number;
  /** Stands behind the last emoji. */
  children?: ReactNode;
};

/** A message that holds nothing but emoji: large, and moving where they can. */
export const AnimatedEmojiLine = memo(function AnimatedEmojiLine({
  emoji,
  scale = 1,
  children,
}: Props) {
  return (
    <View role="img" aria-label={emoji.join(' ')} style={styles.line}>
      {emoji.map((one, place) => (
        <OneEmoji key={`${place} ${one}`} emoji={one} scale={scale} />
      ))}
      {children}
    </View>
  );
});

type Picture = 'loading' | 'shown' | 'failed';

function OneEmoji({ emoji, scale }: { emoji: string; scale: number }) {
  const stands = useReducedMotion();
  const url = stands ? null : animatedEmojiUrl(emoji);
  const [picture, setPicture] = useState<Picture>('loading');
  const side = Math.round(typography.sizeMd * 1.375 * scale);
  const isMoving = url !== null && picture === 'shown';
  return (
    <View style={[styles.box, { width: side, height: side }]}>
      {!isMoving && (
        <EmojiGlyph
          emoji={emoji}
          size={Math.round(typography.sizeMd * scale)}
          style={{ lineHeight: side }}
        />
      )}
      {url !== null && picture !== 'failed' && (
        <Image
          aria-hidden
          source={url}
          recyclingKey={url}
          cachePolicy="memory-disk"
          contentFit="contain"
          onLoad={() => setPicture('shown')}
          onError={() => setPicture('failed')}
          style={[StyleSheet.absoluteFill, { opacity: isMoving ? 1 : 0 }]}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  line: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'flex-end',
    gap: 1,
  },
  box: { alignItems: 'center', justifyContent: 'center' },
});
