import { memo, type ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { Pressable } from '../../components/Pressable';
import type { AssistantMessage } from '../../database/dao/assistantDao';
import { t } from '../../i18n';
import { clipboard } from '../../platform/clipboard';
import { showToast } from '../../store/toasts';
import { useTheme } from '../../theme/ThemeProvider';
import { mixHex, tint } from '../../theme/themes';
import { radius, shadows, spacing } from '../../theme/tokens';
import { AnswerText, EntryText } from './EntryText';

async function copy(text: string): Promise<void> {
  if (await clipboard.writeTextAsync(text))
    showToast(t('chat', 'copied'), 'success');
}

/** A question, or what the assistant said to it. */
export const ChatEntry = memo(function ChatEntry(props: {
  message: AssistantMessage;
}) {
  const { role, text } = props.message;
  const theme = useTheme();
  const isOwn = role === 'user';
  return (
    <View style={[styles.row, isOwn && styles.own]}>
      <Pressable
        role="article"
        onLongPress={() => void copy(text)}
        style={styles.held}
      >
        <Bubble isOwn={isOwn}>
          {isOwn ? (
            <EntryText text={text} color={theme.bubbleOutgoingText} />
          ) : (
            <AnswerText
              text={text}
              color={theme.bubbleIncomingText}
              ground={tint(theme.brand, 0.08)}
            />
          )}
        </Bubble>
      </Pressable>
    </View>
  );
});

/** Where the answer is going to stand. */
export function AwaitedEntry() {
  const theme = useTheme();
  return (
    <View style={styles.row}>
      <Bubble isOwn={false}>
        <ActivityIndicator
          aria-label={t('cards', 'loading')}
          size="small"
          color={theme.brand}
        />
      </Bubble>
    </View>
  );
}

const EDGE = 0.14;

function Bubble({ isOwn, children }: { isOwn: boolean; children: ReactNode }) {
  const theme = useTheme();
  const { bubbleOutgoing, bubbleIncoming, bubbleIncomingText } = theme;
  return (
    <View
      style={[
        styles.bubble,
        isOwn
          ? [
              styles.ownTail,
              { backgroundColor: bubbleOutgoing, borderColor: bubbleOutgoing },
            ]
          : [
              styles.tail,
              {
                backgroundColor: bubbleIncoming,
                borderColor: mixHex(bubbleIncoming, bubbleIncomingText, EDGE),
              },
            ],
      ]}
    >
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    alignItems: 'flex-start',
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
  },
  own: { alignItems: 'flex-end' },
  // Its words can be selected.
  held: { maxWidth: '85%', cursor: 'auto' },
  bubble: {
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderWidth: 1,
    borderRadius: radius.lg,
    ...shadows.subtle,
  },
  ownTail: { borderBottomEndRadius: 6 },
  tail: { borderBottomStartRadius: 6 },
});
