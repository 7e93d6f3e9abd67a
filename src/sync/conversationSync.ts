import {
  deleteConversationLocally,
  listDeletedWithNewMessages,
  listUnknownConversations,
  upsertLocalConversations,
} from '../database/dao/conversationsDao';
import { remoteConversation } from '../services/backendRows';
import { requireStill, requireUserId } from '../services/signedInUser';
import { supabase } from '../services/supabase';
import { chatsChanged } from '../services/chatChanges';
import { fetchConversation } from './conversationState';

const CHATS_A_PAGE = 500;

async function readPage(
  afterId: string | null,
  changedSince: string,
): Promise<unknown[]> {
  const page = supabase
    .from('conversations')
    .select('*')
    .gt('updated_at', changedSince)
    .order('id')
    .limit(CHATS_A_PAGE)
    // Whoever catches up tries again, at once when the network is back.
    .retry(false);
  const { data, error } = await (afterId ? page.gt('id', afterId) : page);
  if (error) throw new Error(error.message, { cause: error });
  return data;
}

/**
 * Reads all chats of the account, since a chat that began or changed while
 * nobody listened is announced to nobody, or those with messages since then.
 * Returns when somebody last wrote in each, and the newest of these times.
 */
export async function syncConversations(changedSince = '-infinity'): Promise<{
  writtenAt: Map<string, string>;
  newest: string | null;
}> {
  const userId = requireUserId();
  const writtenAt = new Map<string, string>();
  let newest: string | null = null;
  let lastId: string | null = null;
  let isFull = true;
  while (isFull) {
    const page = await readPage(lastId, changedSince);
    requireStill(userId);
    const rows = remoteConversation.readAll(page);
    chatsChanged(await upsertLocalConversations(rows));
    for (const { id, updated_at } of rows) {
      writtenAt.set(id, updated_at);
      if (newest === null || updated_at > newest) newest = updated_at;
    }
    lastId = rows.at(-1)?.id ?? null;
    isFull = page.length === CHATS_A_PAGE && lastId !== null;
  }
  return { writtenAt, newest };
}

/** Chats that this phone hears of for the first time. */
export async function fetchUnknownConversations(
  conversationIds: string[],
): Promise<void> {
  for (const id of await listUnknownConversations(conversationIds)) {
    await fetchConversation(id);
    chatsChanged([id]);
  }
}

/** Brings back the chats deleted on this phone in which somebody wrote since. */
export async function restoreConversationsWithNewMessages(): Promise<void> {
  for (const conversationId of await listDeletedWithNewMessages()) {
    const isMember = await fetchConversation(conversationId);
    // The last words of a group that the user has left.
    if (!isMember) await deleteConversationLocally(conversationId);
    chatsChanged([conversationId]);
  }
}
