import { memo } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';

import type { Message, Reaction } from '../../../database/records';
import { useTheme } from '../../../theme/ThemeProvider';
import { formatClockTime } from '../../../utils/formatDate';

type Props = {
  message: Message;
  isOwnMessage: boolean;
  reactions: Reaction[];
  joinsOlder: boolean;
  joinsNewer: boolean;
  replyToMessage: Message | null;
  replyToSenderName: string | null;
  onPressReply: (id: string) => void;
  onToggleReaction: (id: string, emoji: string) => void;
  onLongPress: (message: Message) => void;
  onRetry: (message: Message) => void;
};

export const MessageBubble = memo(function MessageBubble(props: Props) {
  const theme = useTheme();
  const { message, isOwnMessage: own } = props;
  return (
    <View style={[styles.row, { alignItems: own ? 'flex-end' : 'flex-start' }]}>
      <Pressable
        onLongPress={() => props.onLongPress(message)}
        onPress={() => props.onRetry(message)}
        style={[
          styles.bubble,
          {
            backgroundColor: own ? theme.bubbleOutgoing : theme.bubbleIncoming,
          },
        ]}
      >
        {props.replyToMessage && (
          <Text onPress={() => props.onPressReply(props.replyToMessage!.id)}>
            {props.replyToSenderName}: {props.replyToMessage.content}
          </Text>
        )}
        <Text
          style={{
            color: own ? theme.bubbleOutgoingText : theme.bubbleIncomingText,
            fontSize: 16,
          }}
        >
          {message.deletedAt ? 'This message was deleted' : message.content}
        </Text>
        <Text style={{ fontSize: 11, color: own ? '#fffc' : '#777' }}>
          {formatClockTime(message.createdAt)} {own ? message.syncStatus : ''}
        </Text>
      </Pressable>
      {props.reactions.length > 0 && (
        <Text>{props.reactions.map(({ emoji }) => emoji).join(' ')}</Text>
      )}
    </View>
  );
});

const styles = StyleSheet.create({
  row: { paddingHorizontal: 10, paddingVertical: 2 },
  bubble: { borderRadius: 18, padding: 10, maxWidth: '85%' },
});
