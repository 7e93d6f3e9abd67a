import { ScrollView, StyleSheet, Text } from 'react-native';

import { keepsFocus } from '../../../components/keepsFocus';
import { ToolPlate } from '../../../components/photoTools/ToolButton';
import { Pressable } from '../../../components/Pressable';
import { spacing } from '../../../theme/tokens';

const EMOJI = ['😂', '❤️', '🔥', '😍', '👏', '🎉', '😮', '😢', '💯', '✨'];

type Props = { disabled: boolean; onPick: (emoji: string) => void };

export const EmojiRow = ({ disabled, onPick }: Props) => (
  <ToolPlate {...keepsFocus} style={styles.plate}>
    <ScrollView
      horizontal
      keyboardShouldPersistTaps="always"
      showsHorizontalScrollIndicator={false}
      contentContainerStyle={styles.row}
    >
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
    </ScrollView>
  </ToolPlate>
);

const styles = StyleSheet.create({
  plate: {
    maxWidth: '100%',
    alignSelf: 'center',
    borderRadius: 28,
    overflow: 'hidden',
  },
  row: { paddingHorizontal: spacing.sm },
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
