import { usePathname } from 'expo-router';
import { useEffect } from 'react';

import { useSplitView } from '../../../components/splitView';
import type { ConversationPreview } from '../../../database/records';
import { isChatLocked } from '../../../services/chatLock';
import { onChatsChanged } from '../../../services/chatChanges';
import { buildChatScreen } from '../../../services/openConversation';
import { onChatFocused } from '../../../services/visibleChat';
import { useNetworkStore } from '../../../store/networkStore';
import { prefetchChat } from '../../../sync/chatWarmup';
import { useChatListStore } from '../list/chatListStore';
import { useChatWallpaperStore } from '../wallpaper/wallpaperStore';
import {
  asksNobody,
  chatAhead,
  forgetChatsAhead,
  hasShortDraft,
  isFresh,
  useChatsAhead,
} from '../list/drawnAhead';

const MOST = 3;
/** The list has come back and stands still. */
const RETURNED_MS = 300;
/** After a change another one often follows. */
const CALM_MS = 2_000;
/** An opened chat has drawn all that it needs. */
const OPENED_MS = 1_000;

let lastOpened: string | null = null;
let forgetting: ReturnType<typeof setTimeout> | undefined;

function noteOpened(id: string): void {
  lastOpened = id;
  clearTimeout(forgetting);
  forgetting = setTimeout(forgetChatsAhead, OPENED_MS);
}

/** It would open again as it was left: scrolled, and with its menu. */
function forgetLastOpened(): void {
  clearTimeout(forgetting);
  useChatsAhead.setState(({ chats }) => ({
    chats: chats.filter(({ listed }) => listed.id !== lastOpened),
  }));
}

/** Who left a chat often returns to it; else people begin at the top. */
function likelyNext(): ConversationPreview[] {
  const { chats } = useChatListStore.getState();
  const open = chats.filter(
    ({ id, archivedAt }) => !archivedAt && !isChatLocked(id),
  );
  const last = open.filter(({ id }) => id === lastOpened);
  return [...last, ...open.filter((chat) => chat !== last[0]).slice(0, MOST)];
}

/** Those that are still as they were drawn stay. */
async function draw(isAtList: () => boolean): Promise<void> {
  const next = likelyNext();
  for (const { id } of next) await prefetchChat(id);
  if (!isAtList()) return;
  const { chats: drawn } = useChatsAhead.getState();
  const chats = next
    .map(
      (listed) =>
        drawn.find((chat) => chat.listed === listed && isFresh(chat)) ??
        chatAhead(listed),
    )
    .filter((chat) => chat !== null)
    // It may have been locked, archived or deleted meanwhile.
    .filter(isFresh)
    .filter(({ listed, page }) => asksNobody(page) && hasShortDraft(listed))
    .slice(0, MOST);
  useChatsAhead.setState({ chats });
  if (chats[0]) buildChatScreen(chats[0].listed.id);
}

/** While somebody looks at the list. Returns what ends it. */
function keepDrawn(): () => void {
  forgetLastOpened();
  let isAtList = true;
  let timer: ReturnType<typeof setTimeout> | undefined;
  function drawIn(ms: number): void {
    clearTimeout(timer);
    timer = setTimeout(() => void draw(() => isAtList), ms);
  }
  function drawStale(): void {
    if (!useChatsAhead.getState().chats.every(isFresh)) drawIn(CALM_MS);
  }
  drawIn(RETURNED_MS);
  const stops = [
    useChatListStore.subscribe(({ chats }, before) => {
      if (chats !== before.chats) drawIn(CALM_MS);
    }),
    // The list may say the same of a chat as before.
    onChatsChanged(() => drawIn(CALM_MS)),
    useChatWallpaperStore.subscribe(drawStale),
    useNetworkStore.subscribe(drawStale),
  ];
  return () => {
    isAtList = false;
    clearTimeout(timer);
    stops.forEach((stop) => stop());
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
  useEffect(() => onChatFocused(noteOpened), []);
  // They were drawn for a narrow window, beside a list that marks another one.
  useEffect(() => {
    if (split) forgetChatsAhead();
  }, [split]);
  return null;
}
