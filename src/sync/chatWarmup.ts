import { untilChatStands } from '../services/chatOpening';
import { coalesced } from '../utils/coalesced';
import { readNewestPage } from './chatPage';
import { changesOf, getCachedChat, setCachedChat } from './openChatCache';

const WARM_CHATS = 8;

const reading = new Map<string, Promise<void>>();

/** For a chat that is about to be opened. */
export async function prefetchChat(conversationId: string): Promise<void> {
  if (getCachedChat(conversationId)) return;
  const read = reading.get(conversationId) ?? readAhead(conversationId);
  reading.set(conversationId, read);
  await read;
}

async function readAhead(conversationId: string): Promise<void> {
  try {
    const readAfter = changesOf(conversationId);
    const page = await readNewestPage(conversationId);
    setCachedChat(conversationId, page, readAfter);
  } catch {
    // It only saves a wait.
  } finally {
    reading.delete(conversationId);
  }
}

let due: string[] = [];
const warmDue = coalesced(async () => {
  for (let id = due.shift(); id !== undefined; id = due.shift()) {
    await untilChatStands();
    await prefetchChat(id);
  }
});

/**
 * Reads the first of these ahead, so that they open at once, and no longer those
 * that were named before.
 */
export function warmChats(chats: { id: string }[]): Promise<void> {
  due = chats.slice(0, WARM_CHATS).map(({ id }) => id);
  return warmDue();
}
