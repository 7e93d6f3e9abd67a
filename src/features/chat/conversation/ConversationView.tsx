import { useRef, useState } from 'react';
import { StyleSheet, View, type TextInput } from 'react-native';

import { OfflineBanner } from '../../../components/OfflineBanner';
import { Screen } from '../../../components/Screen';
import { useStableCallback } from '../../../components/useStableCallback';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { showToast } from '../../../store/toasts';
import { useTheme } from '../../../theme/ThemeProvider';
import type { ConversationParams } from '../openConversation';
import { useChatVisible } from '../visibleChat';
import { ChatHeader } from './ChatHeader';
import { Composer } from './Composer';
import { createMessageFeed } from './messageFeed';
import { MessageList, type MessageListHandle } from './MessageList';
import { PinnedBanner } from './PinnedBanner';
import { ReplyBar } from './ReplyBar';
import { SearchPanel } from './SearchPanel';
import { sendText } from './sendText';
import { useCatchUp } from './useCatchUp';
import { useConversation } from './useConversation';
import { useLastSeen } from './useLastSeen';
import { peerNameOf, usePeer } from './usePeer';
import { usePresence } from './usePresence';
import { useReadMarking } from './useReadMarking';

type Props = ConversationParams & { ownUserId: string };
const NAMES = new Map<string, string>();

export function ConversationView({
  id,
  ownUserId,
  initialName = '',
  initialAvatar = '',
  statusReply = '',
}: Props) {
  const theme = useTheme();
  const [feed] = useState(() => createMessageFeed(id));
  const { conversation } = useConversation(id, ownUserId);
  const peer = usePeer(id, conversation, ownUserId);
  const peerName = peerNameOf(peer);
  useCatchUp(id, ownUserId, feed);
  const sendTyping = usePresence(id, ownUserId);
  useLastSeen(peer);
  useReadMarking(id, ownUserId, feed, useChatVisible(id));

  const list = useRef<MessageListHandle>(null);
  const field = useRef<TextInput>(null);
  const [replyTo, setReplyTo] = useState<Message | null>(null);
  const [isSearching, setIsSearching] = useState(false);

  const send = useStableCallback(async (content: string) => {
    setReplyTo(null);
    try {
      await sendText(feed, {
        conversationId: id,
        senderId: ownUserId,
        content: content.trim(),
        replyToMessageId: replyTo?.id ?? null,
      });
      return true;
    } catch (error) {
      console.warn('[Conversation] Could not store the message:', error);
      showToast(t('chat', 'notSent'), 'error');
      return false;
    }
  });
  const [actions] = useState(() => ({
    onReply: setReplyTo,
    onLongPress: setReplyTo,
    onRetry: () => undefined,
    onPressReply: (messageId: string) => list.current?.bringIntoView(messageId),
    onToggleReaction: () => undefined,
  }));

  const title =
    peerName || initialName || conversation?.title || t('chatList', 'chat');
  return (
    <Screen withKeyboard style={styles.screen}>
      <OfflineBanner />
      <ChatHeader
        conversationId={id}
        conversation={conversation}
        title={title}
        avatarUrl={
          peer.profile?.avatarUrl ||
          initialAvatar ||
          conversation?.avatarUrl ||
          null
        }
        peer={peer}
        names={NAMES}
        search={{ isOpen: isSearching, close: () => setIsSearching(false) }}
        onOpenMenu={() => setIsSearching(true)}
      />
      <PinnedBanner feed={feed} />
      {isSearching && (
        <SearchPanel
          conversationId={id}
          ownUserId={ownUserId}
          peerName={peerName}
          onPick={(messageId) => {
            setIsSearching(false);
            list.current?.bringIntoView(messageId);
          }}
        />
      )}
      <View style={[styles.fill, { backgroundColor: theme.chatBackground }]}>
        <MessageList
          ref={list}
          feed={feed}
          ownUserId={ownUserId}
          peerName={peerName}
          names={NAMES}
          actions={actions}
        />
      </View>
      {replyTo && (
        <ReplyBar
          message={replyTo}
          senderName={
            replyTo.senderId === ownUserId
              ? null
              : (peerName ?? t('chat', 'messageLower'))
          }
          onCancel={() => setReplyTo(null)}
        />
      )}
      <Composer
        conversationId={id}
        begin={statusReply && `Replying to ${statusReply}: `}
        onSend={send}
        sendTyping={sendTyping}
        fieldRef={field}
      />
    </Screen>
  );
}

const styles = StyleSheet.create({
  screen: { maxWidth: '100%' },
  fill: { flex: 1 },
});
