import { forgetReadMarks, storeReadMarks } from '../database/dao/readMarksDao';
import { readSyncState, writeSyncState } from '../database/dao/syncStateDao';
import { serverNow } from '../services/serverClock';
import { requireStill } from '../services/signedInUser';
import { supabase } from '../services/supabase';
import { rowShape, text } from '../utils/rowShape';
import { chatsChanged } from '../services/chatChanges';

const KEY = 'read_marks_through';
/** For what was under way on the server when it was last asked. */
const OVERLAP_MS = 60_000;

const readMark = rowShape('read mark', {
  conversation_id: text,
  read_from: text,
  read_through: text,
});

/**
 * What was read on another phone of the account isn't new on this one, and its
 * senders know. Asked before the messages are fetched, so that they never count
 * as unread. Returns what to call when they are here: until then the same is asked
 * again.
 */
export async function syncReadMarks(
  userId: string,
): Promise<() => Promise<void>> {
  const now = serverNow().getTime();
  const since = await readSyncState(KEY);
  const { data, error } = await supabase.rpc('list_read_marks', { since });
  if (error?.code) {
    // Too many badges are better than no messages.
    console.warn('[sync] Could not learn what was read elsewhere:', error);
    return async () => undefined;
  }
  if (error) throw new Error(error.message, { cause: error });
  requireStill(userId);
  const marks = readMark.readAll(data).map((row) => ({
    conversationId: row.conversation_id,
    readFrom: row.read_from,
    readThrough: row.read_through,
  }));
  chatsChanged(await storeReadMarks(marks, userId));
  return async () => {
    await forgetReadMarks();
    await writeSyncState(KEY, new Date(now - OVERLAP_MS).toISOString());
  };
}
