import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useRef, useState } from 'react';
import { StyleSheet, View, type TextInput } from 'react-native';
import { useStore } from 'zustand';

import { OfflineBanner } from '../../../components/OfflineBanner';
import { OptionsSheet } from '../../../components/OptionsSheet';
import { Screen } from '../../../components/Screen';
import { useStableCallback } from '../../../components/useStableCallback';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { showToast } from '../../../store/toasts';
import { toggleReaction } from '../../../sync/reactions';
import { useTheme } from '../../../theme/ThemeProvider';
import {
  type ConversationParams,
  setFocusedConversation,
} from '../openConversation';
import { useChatVisible } from '../visibleChat';
import { useIsOpened } from './afterOpening';
import { ChatHeader } from './ChatHeader';
import { Composer } from './Composer';
import { confirmDelete } from './confirmDelete';
import { EditDialog } from './EditDialog';
import { EmptyChat } from './EmptyChat';
import { createMessageFeed } from './messageFeed';
import { MessageList, type MessageListHandle } from './MessageList';
import { PinnedBanner } from './PinnedBanner';
import { ReplyBar } from './ReplyBar';
import { retryMessage } from './retryMessage';
import { SearchPanel } from './SearchPanel';
import { sendText } from './sendText';
import { useCatchUp } from './useCatchUp';
import { useChatMenu } from './useChatMenu';
import { useConversation } from './useConversation';
import { useLastSeen } from './useLastSeen';
import { peerNameOf, usePeer } from './usePeer';
import { usePresence } from './usePresence';
import { useReadMarking } from './useReadMarking';

type Props = ConversationParams & { ownUserId: string };

export function ConversationView({
  id,
  ownUserId,
  initialName = '',
  initialAvatar = '',
  statusReply = '',
  focusMessageId,
}: Props) {
  const theme = useTheme();
  const [feed] = useState(() => createMessageFeed(id));
  const { conversation, isMuted } = useConversation(id, ownUserId);
  const peer = usePeer(id, conversation, ownUserId);
  const peerName = peerNameOf(peer);
  useCatchUp(id, ownUserId, feed);
  const sendTyping = usePresence(id, ownUserId);
  useLastSeen(peer);
  useReadMarking(id, ownUserId, feed, useChatVisible(id));
  useFocusEffect(useCallback(() => setFocusedConversation(id), [id]));
  const isLoaded = useStore(feed.store, (state) => state.isLoaded);
  const isEmpty = useStore(feed.store, ({ messages }) => messages.length === 0);

  const isOpened = useIsOpened();
  const list = useRef<MessageListHandle>(null);
  useEffect(() => {
    if (isLoaded && focusMessageId) list.current?.bringIntoView(focusMessageId);
  }, [isLoaded, focusMessageId]);
  const field = useRef<TextInput>(null);
  const [replyTo, setReplyTo] = useState<Message | null>(null);
  const [isSearching, setIsSearching] = useState(false);
  const [isMenuOpen, setIsMenuOpen] = useState(false);
  const [selected, setSelected] = useState<Message | null>(null);
  const [edited, setEdited] = useState<Message | null>(null);
  const menu = useChatMenu({
    conversationId: id,
    ownUserId,
    conversation,
    isMuted,
    peerUserId: peer.userId,
  });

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
    onLongPress: setSelected,
    onRetry: (message: Message) => void retryMessage(message),
    onPressReply: (messageId: string) => list.current?.bringIntoView(messageId),
    onToggleReaction: (messageId: string, emoji: string) =>
      void toggleReaction(messageId, id, ownUserId, emoji),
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
        search={{ isOpen: isSearching, close: () => setIsSearching(false) }}
        onOpenMenu={() => setIsMenuOpen(true)}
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
        {isEmpty ? (
          isLoaded && <EmptyChat />
        ) : (
          <MessageList
            ref={list}
            feed={feed}
            ownUserId={ownUserId}
            peerName={title}
            isPeerTrusted={peer.isContact}
            actions={actions}
          />
        )}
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
      {isOpened && (
        <>
          <EditDialog
            message={edited}
            onClose={() => setEdited(null)}
            onSaved={(message) => void feed.reload(message.id)}
          />
          <OptionsSheet
            visible={isMenuOpen}
            options={[
              { key: 'search', label: t('chatMenu', 'searchInChat') },
              {
                key: 'mute',
                label: t('chatMenu', isMuted ? 'unmute' : 'mute'),
              },
              { key: 'disappearing', label: t('chatMenu', 'disappearing') },
              { key: 'delete', label: t('chatMenu', 'deleteChat') },
              { key: 'block', label: t('chatMenu', 'blockUser') },
            ]}
            onClose={() => setIsMenuOpen(false)}
            onSelect={(key) => {
              if (key === 'search') setIsSearching(true);
              if (key === 'mute') menu.toggleMute();
              if (key === 'disappearing') menu.chooseLifetime();
              if (key === 'delete') menu.deleteChat();
              if (key === 'block') menu.block();
            }}
          />
          <OptionsSheet
            visible={selected !== null}
            options={[
              { key: 'reply', label: t('messageActions', 'reply') },
              { key: 'edit', label: t('messageActions', 'edit') },
              { key: 'react', label: '👍' },
              { key: 'delete', label: t('messageActions', 'delete') },
            ]}
            onClose={() => setSelected(null)}
            onSelect={(key) => {
              if (!selected) return;
              if (key === 'reply') setReplyTo(selected);
              if (key === 'edit') setEdited(selected);
              if (key === 'react') actions.onToggleReaction(selected.id, '👍');
              if (key === 'delete')
                confirmDelete(selected, {
                  isOwn: selected.senderId === ownUserId,
                  onDone: () => void feed.reload(selected.id),
                });
            }}
          />
        </>
      )}
    </Screen>
  );
}

const styles = StyleSheet.create({
  screen: { maxWidth: '100%' },
  fill: { flex: 1 },
});
