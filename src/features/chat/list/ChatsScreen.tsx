import { useFocusEffect } from 'expo-router/react-navigation';
import { type Ref, useCallback, useMemo, useRef, useState } from 'react';
import { StyleSheet, type TextInput, View } from 'react-native';

import { TabCanopy, useCanopy } from '../../../components/Canopy';
import { EmptyChatPane } from '../../../components/EmptyChatPane';
import { Screen } from '../../../components/Screen';
import { useSplitView } from '../../../components/splitView';
import { useStableCallback } from '../../../components/useStableCallback';
import type { ConversationPreview } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import { haptics } from '../../../platform/haptics';
import { useAuthStore } from '../../../services/authStore';
import { useChatLockStore } from '../../../services/chatLock';
import {
  openConversation,
  paramsFor,
} from '../../../services/openConversation';
import { perfStart } from '../../../services/perfLog';
import { WallpaperPickerSheet } from '../wallpaper/WallpaperPickerSheet';
import { handleChatAction } from './chatActions';
import { ChatList } from './ChatList';
import { ChatListActionsSheet } from './ChatListActionsSheet';
import { useChatListStore, visitChatList } from './chatListStore';
import {
  EmptyChatList,
  LoadingChatList,
  UnreadableLocks,
} from './EmptyChatList';
import { HeaderButtons } from './HeaderButtons';
import { useListViewStore } from './listView';
import { MessageHits } from './MessageHits';
import { NewChatButton } from './NewChatButton';
import { showDrawn } from './showDrawn';
import { useMessageSearch } from './useMessageSearch';
import { useWhoIsOnline } from './useWhoIsOnline';
import { visibleChats } from './visibleChats';

/** `paneFor`: the chat that is open beside the list on a wide screen. */
type Props = { paneFor?: string };

/** The chats: alone, or on a wide screen beside the one that is open. */
export function ChatsScreen({ paneFor }: Props) {
  const userId = useAuthStore((state) => state.session?.user.id);
  const { split, listWidth } = useSplitView();
  if (userId === undefined) return null;
  const list = <ChatsPane userId={userId} paneFor={paneFor} />;
  if (!split || paneFor !== undefined) return list;
  return (
    <View style={styles.panes}>
      <View style={{ width: listWidth }}>{list}</View>
      <EmptyChatPane />
    </View>
  );
}

function ChatsPane({ userId, paneFor }: Props & { userId: string }) {
  const { t } = useTranslation();
  const canopy = useCanopy();
  const search = useRef<TextInput>(null);
  const [selected, setSelected] = useState<ConversationPreview | null>(null);
  const [wallpaperFor, setWallpaperFor] = useState<string | null>(null);

  useFocusEffect(
    useCallback(() => {
      void visitChatList(userId);
    }, [userId]),
  );

  const open = useStableCallback((chat: ConversationPreview) => {
    perfStart('chat', 'tap');
    if (chat.id === paneFor) return;
    showDrawn(chat.id, () => openConversation(paramsFor(chat)));
  });
  const select = useCallback((chat: ConversationPreview) => {
    haptics.impact('medium');
    setSelected(chat);
  }, []);

  return (
    <Screen topInset={!canopy} toTheEdge>
      <TabCanopy
        logo
        behindList
        title={t('chats', 'title')}
        right={<HeaderButtons search={search} />}
      />
      <View style={styles.chats}>
        <Chats
          userId={userId}
          searchRef={search}
          selectedId={paneFor}
          onOpen={open}
          onLongPress={select}
        />
        <NewChatButton />
      </View>
      <ChatListActionsSheet
        chat={selected}
        onClose={() => setSelected(null)}
        onAction={(action, chat) => {
          if (action === 'wallpaper') setWallpaperFor(chat.id);
          else handleChatAction(action, chat, userId);
        }}
      />
      <WallpaperPickerSheet
        conversationId={wallpaperFor}
        onClose={() => setWallpaperFor(null)}
      />
    </Screen>
  );
}

type ChatsProps = {
  userId: string;
  searchRef: Ref<TextInput>;
  selectedId: string | undefined;
  onOpen: (chat: ConversationPreview) => void;
  onLongPress: (chat: ConversationPreview) => void;
};

// The same each time: the list isn't drawn anew for it.
const NO_CHATS = <EmptyChatList />;

function Chats(props: ChatsProps) {
  const chats = useChatListStore((state) => state.chats);
  const isLoading = useChatListStore((state) => state.isLoading);
  const { locked, loaded, unreadable } = useChatLockStore();
  const view = useListViewStore();
  const { query, isFolderOpen } = view;
  const { hits, isSearching } = useMessageSearch(isFolderOpen ? '' : query);
  const visible = useMemo(
    () => visibleChats(chats, locked, view),
    [chats, locked, view],
  );
  useWhoIsOnline(visible);
  const footer = useMemo(
    () => <MessageHits hits={hits} query={query} />,
    [hits, query],
  );

  if (unreadable) return <ChatList {...props} empty={<UnreadableLocks />} />;
  if (!loaded || isLoading)
    return <ChatList {...props} empty={<LoadingChatList />} />;
  return (
    <ChatList
      {...props}
      chats={visible}
      footer={footer}
      // Nobody knows yet whether a message matches.
      empty={hits.length > 0 || isSearching ? null : NO_CHATS}
    />
  );
}

const styles = StyleSheet.create({
  panes: { flex: 1, flexDirection: 'row' },
  chats: { flex: 1 },
});
