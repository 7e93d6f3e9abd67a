import { create } from 'zustand';

import type { ConversationPreview } from '../../../database/records';
import { firstUrl } from '../../../messages/links';
import { isChatLocked } from '../../../services/chatLock';
import type { ConversationParams } from '../../../services/openConversation';
import { onSignOut } from '../../../services/signOutHooks';
import { signalOf, useNetworkStore } from '../../../store/networkStore';
import type { NewestPage } from '../../../sync/chatPage';
import { changesOf, getCachedChat } from '../../../sync/openChatCache';
import { useAppearanceStore } from '../../../theme/appearanceStore';
import { sameChatDay } from '../bubbles/dayLabels';
import { useChatWallpaperStore } from '../wallpaper/wallpaperStore';
import { useChatListStore } from './chatListStore';

/** A chat that was drawn before anybody opened it, and what it was drawn from. */
export type ChatAhead = {
  key: string;
  listed: ConversationPreview;
  page: NewestPage;
  /** How often it had changed by then. */
  readAfter: number;
  /** When it was drawn: it says "Today". */
  at: string;
  look: string;
};

type Ahead = { chats: ChatAhead[] };

export const useChatsAhead = create<Ahead>()(() => ({ chats: [] }));

export const forgetChatsAhead = () => useChatsAhead.setState({ chats: [] });
onSignOut(forgetChatsAhead);

/** Drawing a link or a GIF would ask whoever has its picture. */
export const asksNobody = ({ messages }: NewestPage): boolean =>
  messages.every(({ content }) => firstUrl(content) === null);

/** In any field that is two lines or less. */
const SHORT = 24;

/** More lines give the field another form, and none are counted before it is seen. */
export const hasShortDraft = ({ draft }: ConversationPreview): boolean =>
  !draft || (draft.length <= SHORT && !draft.includes('\n'));

const now = () => new Date().toISOString();
/** What a chat follows only while it is seen, and would jump or flash for then. */
const lookOf = (id: string): string =>
  [
    useAppearanceStore.getState().chatTextSize,
    useChatWallpaperStore.getState().byChat[id],
    signalOf(useNetworkStore.getState()),
  ].join();
let drawn = 0;

export function chatAhead(listed: ConversationPreview): ChatAhead | null {
  const page = getCachedChat(listed.id);
  if (!page) return null;
  drawn += 1;
  const look = lookOf(listed.id);
  return {
    key: `ahead-${drawn}`,
    listed,
    page,
    readAfter: changesOf(listed.id),
    at: now(),
    look,
  };
}

/** Whether it would look the same if it were drawn now. */
export const isFresh = ({ listed, readAfter, at, look }: ChatAhead): boolean =>
  changesOf(listed.id) === readAfter &&
  lookOf(listed.id) === look &&
  useChatListStore.getState().chats.includes(listed) &&
  !isChatLocked(listed.id) &&
  sameChatDay(at, now());

/** Any other may change what the chat begins with. */
const USUAL = new Set(['id', 'initialName', 'initialAvatar']);

/** The one that was drawn for whoever opens a chat like this. */
export const findAhead = (params: ConversationParams): ChatAhead | undefined =>
  Object.keys(params).every((name) => USUAL.has(name))
    ? useChatsAhead
        .getState()
        .chats.find((chat) => chat.listed.id === params.id && isFresh(chat))
    : undefined;
