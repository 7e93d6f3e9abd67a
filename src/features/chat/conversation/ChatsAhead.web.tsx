import { usePathname } from 'expo-router';
import { useEffect } from 'react';

import { useSplitView } from '../../../components/splitView';
import type { ConversationPreview } from '../../../database/records';
import { firstUrl } from '../../../messages/links';
import { isChatLocked } from '../../../services/chatLock';
import { buildChatScreen } from '../../../services/openConversation';
import { onChatFocused } from '../../../services/visibleChat';
import { prefetchChat } from '../../../sync/chatWarmup';
import { useChatListStore } from '../list/chatListStore';
import {
  type ChatAhead,
  chatAhead,
  forgetChatsAhead,
  isFresh,
  useChatsAhead,
} from './drawnAhead';

const MOST = 3;
/** The list has come back and stands still. */
const RETURNED_MS = 300;
/** After a change another one often follows. */
const CALM_MS = 2_000;
/** An opened chat has drawn all that it needs. */
const OPENED_MS = 1_000;

let lastOpened: string | null = null;

/** Who left a chat often returns to it; else people begin at the top. */
function likelyNext(): ConversationPreview[] {
  const { chats } = useChatListStore.getState();
  const open = chats.filter(
    ({ id, archivedAt }) => !archivedAt && !isChatLocked(id),
  );
  const last = open.filter(({ id }) => id === lastOpened);
  return [...last, ...open.filter((chat) => chat !== last[0]).slice(0, MOST)];
}

/** Drawing a link or a GIF would ask whoever has its picture. */
const asksNobody = ({ page }: ChatAhead) =>
  page.messages.every(({ content }) => firstUrl(content) === null);

/** Those that are still as they were drawn stay. */
async function draw(): Promise<void> {
  const next = likelyNext();
  for (const { id } of next) await prefetchChat(id);
  const { chats: drawn } = useChatsAhead.getState();
  const chats = next
    .map(
      (listed) =>
        drawn.find((chat) => chat.listed === listed && isFresh(chat)) ??
        chatAhead(listed),
    )
    .filter((chat) => chat !== null)
    .filter(asksNobody)
    .slice(0, MOST);
  useChatsAhead.setState({ chats });
  if (chats[0]) buildChatScreen(chats[0].listed.id);
}

/** While somebody looks at the list. Returns what ends it. */
function keepDrawn(): () => void {
  let timer = setTimeout(() => void draw(), RETURNED_MS);
  const unfollow = useChatListStore.subscribe(({ chats }, before) => {
    if (chats === before.chats) return;
    clearTimeout(timer);
    timer = setTimeout(() => void draw(), CALM_MS);
  });
  return () => {
    clearTimeout(timer);
    unfollow();
  };
}

/**
 * Keeps the chats that are likely to be opened next drawn where nobody sees them,
 * so that a tap only has to show them. Hidden, they have no effects: nothing is
 * marked as read or asked for.
 */
export function ChatsAhead() {
  const { split } = useSplitView();
  const isAtList = usePathname() === '/chats' && !split;
  useEffect(() => (isAtList ? keepDrawn() : undefined), [isAtList]);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const unfollow = onChatFocused((id) => {
      lastOpened = id;
      clearTimeout(timer);
      timer = setTimeout(forgetChatsAhead, OPENED_MS);
    });
    return () => {
      clearTimeout(timer);
      unfollow();
    };
  }, []);
  return null;
}
