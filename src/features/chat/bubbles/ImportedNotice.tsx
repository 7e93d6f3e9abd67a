import { StyleSheet, Text } from 'react-native';

import { Pressable } from '../../../components/Pressable';
import type { Message } from '../../../database/records';
import { useTheme } from '../../../theme/ThemeProvider';
import { radius, spacing } from '../../../theme/tokens';
import { onWallpaper } from '../wallpaper/onWallpaper';
import { shownText } from '../text/shownText';
import { footerText } from './footerText';

type Props = { message: Message; onLongPress: (message: Message) => void };

/**
 * What the other application itself said in a chat. It says where it comes from:
 * nobody may take it for a notice of ours.
 */
export function ImportedNotice({ message, onLongPress }: Props) {
  const theme = useTheme();
  const ground = onWallpaper(theme);
  return (
    <Pressable
      role="article"
      onLongPress={() => onLongPress(message)}
      style={[styles.notice, { backgroundColor: ground.backgroundColor }]}
    >
      <Text style={[styles.text, { color: ground.color }]}>
        {shownText(message.content ?? '')}
      </Text>
      <Text style={[styles.time, { color: ground.color }]}>
        {footerText(message, { canRetry: false })}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  notice: {
    alignSelf: 'center',
    maxWidth: '80%',
    marginVertical: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: 5,
    borderRadius: radius.md,
    // A browser would offer to press and to select it.
    cursor: 'auto',
    userSelect: 'none',
  },
  text: { textAlign: 'center', fontSize: 13, lineHeight: 18 },
  time: { textAlign: 'center', fontSize: 11, lineHeight: 15 },
});
