import { readChatPage } from './chatPage';
import { getCachedChat, setCachedChat } from './openChatCache';

const WARM_CHATS = 8;

/** What a screen wrote meanwhile is newer than what was read here. */
async function readIntoCache(
  conversationId: string,
  { replace }: { replace: boolean },
): Promise<void> {
  const before = getCachedChat(conversationId);
  const page = await readChatPage(conversationId);
  const now = getCachedChat(conversationId);
  if (!now || (replace && now === before)) setCachedChat(conversationId, page);
}

const reading = new Set<string>();

/** For a chat that is about to be opened. */
export async function prefetchChat(conversationId: string): Promise<void> {
  if (getCachedChat(conversationId) || reading.has(conversationId)) return;
  reading.add(conversationId);
  try {
    await readIntoCache(conversationId, { replace: false });
  } catch {
    // It only saves a wait.
  } finally {
    reading.delete(conversationId);
  }
}

type ListedChat = { id: string; lastMessageAt: string | null };

function isStale({ id, lastMessageAt }: ListedChat): boolean {
  const cached = getCachedChat(id);
  if (!cached) return true;
  const newest = cached.messages[0]?.createdAt ?? '';
  return lastMessageAt !== null && newest < lastMessageAt;
}

let isWarming = false;

/** Reads the first chats of the list ahead, so that they open at once. */
export async function warmTopChats(chats: ListedChat[]): Promise<void> {
  if (isWarming) return;
  isWarming = true;
  try {
    for (const chat of chats.slice(0, WARM_CHATS))
      if (isStale(chat)) await readIntoCache(chat.id, { replace: true });
  } catch {
    // The chats open all the same.
  } finally {
    isWarming = false;
  }
}
