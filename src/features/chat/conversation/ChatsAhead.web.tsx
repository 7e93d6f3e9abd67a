import { usePathname } from 'expo-router';
import { useEffect } from 'react';

import { useSplitView } from '../../../components/splitView';
import type { ConversationPreview } from '../../../database/records';
import { isChatLocked } from '../../../services/chatLock';
import { onChatsChanged } from '../../../services/chatChanges';
import { buildChatScreen } from '../../../services/openConversation';
import { onChatFocused } from '../../../services/visibleChat';
import { whenIdle } from '../../../platform/idle';
import { useNetworkStore } from '../../../store/networkStore';
import { prefetchChat } from '../../../sync/chatWarmup';
import { useChatListStore } from '../list/chatListStore';
import { useInSightStore } from '../list/inSight';
import { useChatWallpaperStore } from '../wallpaper/wallpaperStore';
import {
  asksNobody,
  chatAhead,
  forgetChatsAhead,
  hasShortDraft,
  isFresh,
  useChatsAhead,
} from '../list/drawnAhead';

/** As many as a phone shows. */
const MOST = 8;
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

/** Who left a chat often returns to it; else people open one that they see. */
function likelyNext(): ConversationPreview[] {
  const { chats } = useChatListStore.getState();
  const { ids } = useInSightStore.getState();
  const isOpen = ({ id, archivedAt }: ConversationPreview) =>
    !archivedAt && !isChatLocked(id);
  return [...new Set([lastOpened, ...ids])]
    .flatMap((id) => chats.find((chat) => chat.id === id) ?? [])
    .filter(isOpen)
    .slice(0, MOST);
}

/**
 * Those that are still as they were drawn stay. The others come one after another, as
 * the first may be opened before the last is there.
 */
async function draw(isWanted: () => boolean): Promise<void> {
  const next = likelyNext();
  const { chats: drawn } = useChatsAhead.getState();
  const fresh = drawn.filter(
    (chat) => next.includes(chat.listed) && isFresh(chat),
  );
  if (fresh.length < drawn.length) useChatsAhead.setState({ chats: fresh });
  for (const listed of next) {
    if (fresh.some((chat) => chat.listed === listed)) continue;
    await prefetchChat(listed.id);
    await whenIdle();
    if (!isWanted()) return;
    const chat = chatAhead(listed);
    // It may have been locked, archived or deleted meanwhile.
    if (!chat || !isFresh(chat)) continue;
    if (!asksNobody(chat.page) || !hasShortDraft(listed)) continue;
    useChatsAhead.setState(({ chats }) => ({ chats: [...chats, chat] }));
    buildChatScreen(listed.id);
  }
}

/** While somebody looks at the list. Returns what ends it. */
function keepDrawn(): () => void {
  forgetLastOpened();
  let timer: ReturnType<typeof setTimeout> | undefined;
  function drawIn(ms: number): void {
    clearTimeout(timer);
    const own = setTimeout(() => void draw(() => own === timer), ms);
    timer = own;
  }
  function drawStale(): void {
    if (!useChatsAhead.getState().chats.every(isFresh)) drawIn(CALM_MS);
  }
  drawIn(RETURNED_MS);
  const stops = [
    useInSightStore.subscribe(({ places }, before) => {
      if (places !== before.places) drawIn(RETURNED_MS);
    }),
    useChatListStore.subscribe(({ chats }, before) => {
      if (chats !== before.chats) drawIn(CALM_MS);
    }),
    // The list may say the same of a chat as before.
    onChatsChanged(() => drawIn(CALM_MS)),
    useChatWallpaperStore.subscribe(drawStale),
    useNetworkStore.subscribe(drawStale),
  ];
  return () => {
    clearTimeout(timer);
    timer = undefined;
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
