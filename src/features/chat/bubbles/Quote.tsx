import { StyleSheet, Text, View } from 'react-native';

import { Pressable } from '../../../components/Pressable';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { messageSummary } from '../../../messages/messageSummary';
import type { StatusReply } from '../../../messages/statusReply';
import { haptics } from '../../../platform/haptics';
import { radius, spacing, typography } from '../../../theme/tokens';
import { shownPreview } from '../text/shownText';
import { WIDEST } from './MessageText';
import type { BubbleColors } from './useBubbleColors';

type BlockProps = { title: string; text: string; colors: BubbleColors };

const QuoteBlock = ({ title, text, colors }: BlockProps) => (
  <View style={[styles.block, { backgroundColor: colors.inset }]}>
    <View style={[styles.bar, { backgroundColor: colors.accent }]} />
    <Text numberOfLines={1} style={[styles.title, { color: colors.accent }]}>
      {title}
    </Text>
    <Text numberOfLines={2} style={[styles.text, { color: colors.quiet }]}>
      {shownPreview(text)}
    </Text>
  </View>
);

type ReplyProps = {
  message: Message;
  senderName: string | null;
  colors: BubbleColors;
  onPress: (messageId: string) => void;
  onLongPress?: () => void;
};

/** The message that another one answers. */
export const ReplyQuote = ({
  message,
  senderName,
  colors,
  onPress,
  onLongPress,
}: ReplyProps) => (
  <Pressable
    aria-label={t('chat', 'replyingTo', {
      name: senderName || t('bubble', 'aMessage'),
    })}
    onPress={() => {
      haptics.selection();
      onPress(message.id);
    }}
    onLongPress={onLongPress}
  >
    <QuoteBlock
      title={senderName || t('chat', 'message')}
      text={messageSummary(message)}
      colors={colors}
    />
  </Pressable>
);

type StatusProps = {
  reply: StatusReply;
  isOwnMessage: boolean;
  colors: BubbleColors;
};

/** The status that a message answers. */
export const StatusReplyQuote = ({
  reply,
  isOwnMessage,
  colors,
}: StatusProps) => (
  <QuoteBlock
    title={t('bubble', isOwnMessage ? 'status' : 'youStatus')}
    text={reply.preview}
    colors={colors}
  />
);

const BAR = 3;

const styles = StyleSheet.create({
  block: {
    minWidth: 120,
    maxWidth: WIDEST,
    paddingStart: spacing.sm + BAR,
    paddingEnd: spacing.sm,
    paddingVertical: 5,
    marginBottom: spacing.xs,
    borderRadius: radius.sm,
    overflow: 'hidden',
  },
  bar: { position: 'absolute', start: 0, top: 0, bottom: 0, width: BAR },
  title: { fontSize: 13, lineHeight: 18, fontWeight: '700' },
  text: { fontSize: typography.sizeSm, lineHeight: 19 },
});
