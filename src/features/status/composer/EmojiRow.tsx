import { StyleSheet, Text } from 'react-native';

import { ToolStrip } from '../../../components/photoTools/ToolStrip';
import { Pressable } from '../../../components/Pressable';

const EMOJI = ['😂', '❤️', '🔥', '😍', '👏', '🎉', '😮', '😢', '💯', '✨'];

type Props = { disabled: boolean; onPick: (emoji: string) => void };

export const EmojiRow = ({ disabled, onPick }: Props) => (
  <ToolStrip style={styles.plate}>
    {EMOJI.map((emoji) => (
      <Pressable
        key={emoji}
        aria-label={emoji}
        disabled={disabled}
        onPress={() => onPick(emoji)}
        style={({ pressed }) => [
          styles.touch,
          pressed && styles.pressed,
          disabled && styles.disabled,
        ]}
      >
        <Text allowFontScaling={false} style={styles.emoji}>
          {emoji}
        </Text>
      </Pressable>
    ))}
  </ToolStrip>
);

const styles = StyleSheet.create({
  plate: {
    alignSelf: 'center',
    borderRadius: 28,
  },
  touch: {
    width: 52,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pressed: { transform: [{ scale: 1.15 }] },
  disabled: { opacity: 0.4 },
  emoji: { fontSize: 34, lineHeight: 46 },
});
