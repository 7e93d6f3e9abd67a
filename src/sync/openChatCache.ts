import { onSignOut } from '../services/signOutHooks';
import type { ChatPage } from './chatPage';

const MOST_CHATS = 12;

type Waiter = (chat: ChatPage) => void;

/** Chats as they were last loaded, in the order in which they were written. */
const chats = new Map<string, ChatPage>();
const waiters = new Map<string, Set<Waiter>>();

export const getCachedChat = (
  conversationId: string | undefined,
): ChatPage | null => chats.get(conversationId ?? '') ?? null;

export function setCachedChat(conversationId: string, chat: ChatPage): void {
  chats.delete(conversationId);
  chats.set(conversationId, chat);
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
