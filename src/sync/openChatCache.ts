import { onChatsChanged } from '../services/chatChanges';
import { onSignOut } from '../services/signOutHooks';
import type { NewestPage } from './chatPage';

const MOST_CHATS = 12;

type Waiter = (chat: NewestPage) => void;

/** Chats as they look now, in the order in which they were written. */
const chats = new Map<string, NewestPage>();
const waiters = new Map<string, Set<Waiter>>();

/** How often a chat has changed: what was read before a change is no longer so. */
const changes = new Map<string, number>();
export const changesOf = (conversationId: string): number =>
  changes.get(conversationId) ?? 0;

onChatsChanged((ids) => {
  for (const id of ids) {
    changes.set(id, changesOf(id) + 1);
    chats.delete(id);
  }
});

export const getCachedChat = (
  conversationId: string | undefined,
): NewestPage | null => chats.get(conversationId ?? '') ?? null;

/** `readAfter`: how often the chat had changed when the reading began. */
export function setCachedChat(
  conversationId: string,
  chat: NewestPage,
  readAfter: number,
): void {
  chats.delete(conversationId);
  if (readAfter === changesOf(conversationId)) chats.set(conversationId, chat);
  for (const oldest of chats.keys()) {
    if (chats.size <= MOST_CHATS) break;
    chats.delete(oldest);
  }
  const waiting = waiters.get(conversationId) ?? [];
  waiters.delete(conversationId);
  for (const waiter of waiting) waiter(chat);
}

/** Calls back once: now, or when the chat has been loaded. */
export function whenCachedChat(
  conversationId: string,
  callback: Waiter,
): () => void {
  const chat = chats.get(conversationId);
  if (chat) {
    callback(chat);
    return () => undefined;
  }
  const waiting = waiters.get(conversationId) ?? new Set();
  waiters.set(conversationId, waiting.add(callback));
  return () => waiting.delete(callback);
}

export function forgetCachedChat(conversationId: string): void {
  chats.delete(conversationId);
}

export function clearChatCache(): void {
  chats.clear();
}
onSignOut(clearChatCache);
