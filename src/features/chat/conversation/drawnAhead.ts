import { create } from 'zustand';

import type { ConversationPreview } from '../../../database/records';
import { firstUrl } from '../../../messages/links';
import { isChatLocked } from '../../../services/chatLock';
import type { ConversationParams } from '../../../services/openConversation';
import { onSignOut } from '../../../services/signOutHooks';
import type { NewestPage } from '../../../sync/chatPage';
import { getCachedChat } from '../../../sync/openChatCache';
import { useChatListStore } from '../list/chatListStore';
import { sameChatDay } from './dayLabels';

/** A chat that was drawn before anybody opened it, and what it was drawn from. */
export type ChatAhead = {
  key: string;
  listed: ConversationPreview;
  page: NewestPage;
  /** When it was drawn: it says "Today". */
  at: string;
};

type Ahead = { chats: ChatAhead[] };

export const useChatsAhead = create<Ahead>()(() => ({ chats: [] }));

export const forgetChatsAhead = () => useChatsAhead.setState({ chats: [] });
onSignOut(forgetChatsAhead);

/** Drawing a link or a GIF would ask whoever has its picture. */
export const asksNobody = ({ messages }: NewestPage): boolean =>
  messages.every(({ content }) => firstUrl(content) === null);

const now = () => new Date().toISOString();
let drawn = 0;

export function chatAhead(listed: ConversationPreview): ChatAhead | null {
  const page = getCachedChat(listed.id);
  if (!page) return null;
  drawn += 1;
  return { key: `ahead-${drawn}`, listed, page, at: now() };
}

/** Whether it would look the same if it were drawn now. */
export const isFresh = ({ listed, page, at }: ChatAhead): boolean =>
  getCachedChat(listed.id) === page &&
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
