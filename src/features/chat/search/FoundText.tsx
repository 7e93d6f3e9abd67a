import { StyleSheet, Text } from 'react-native';

import type { Message } from '../../../database/records';
import { useTheme } from '../../../theme/ThemeProvider';
import { typeStyles, typography } from '../../../theme/tokens';
import { withCustomEmoji } from '../emoji/EmojiGlyph';
import { foundIn } from './foundWords';

type Props = {
  message: Message;
  /** Empty: shows how the message begins. */
  query: string;
  color: string;
  lines?: number;
  textAlign?: 'left' | 'right';
};

/** What a found message says, with the words that were searched for. */
export function FoundText({
  message,
  query,
  color,
  lines = 2,
  textAlign,
}: Props) {
  const theme = useTheme();
  const words = foundIn(message, query);
  return (
    <Text
      numberOfLines={lines}
      style={[typeStyles.rowSubtitle, styles.text, { color, textAlign }]}
    >
      {withCustomEmoji(words.before)}
      <Text style={{ color: theme.brand, fontWeight: typography.weightBold }}>
        {withCustomEmoji(words.match)}
      </Text>
      {withCustomEmoji(words.after)}
    </Text>
  );
}

const styles = StyleSheet.create({ text: { lineHeight: 20 } });
