import { applyMessageChanges } from '../database/dao/remoteMessagesDao';
import {
  listReturns,
  noteAbsences,
  settleReturn,
} from '../database/dao/absencesDao';
import { readSyncState, writeSyncState } from '../database/dao/syncStateDao';
import { remoteMessage } from '../services/backendRows';
import { supabase } from '../services/supabase';
import { chatsChanged } from '../services/chatChanges';
import { nextBatchSize } from './batchSize';

const KEY = 'message_changes_through';
/** One that changes once more meanwhile moves to the end, and all behind it up. */
const READ_AGAIN = 0.1;
/** Somebody may have made each of them as long as a message can be. */
const FEWEST_ROWS = 2;
/** Changes become visible when they are complete, not in the order of their times. */
const OVERLAP_MS = 60_000;

export const shortlyBefore = (time: string) =>
  new Date(Date.parse(time) - OVERLAP_MS).toISOString();

/**
 * From when on changes have to be asked for. Noted before the first messages
 * are fetched: those come as they are at that moment. Null in an empty account.
 */
export async function beginChanges(
  serverTime: string | null,
): Promise<string | null> {
  const known = await readSyncState(KEY);
  if (known === null && serverTime !== null)
    await writeSyncState(KEY, serverTime);
  return known ?? serverTime;
}

let rows = 100;

/** Applies what has this time since then. Returns the newest such time. */
async function pull(
  column: 'edited_at' | 'deleted_at',
  since: string,
  conversationId?: string,
): Promise<string> {
  const from = shortlyBefore(since);
  let newest = since;
  for (let start = 0; ;) {
    const [asked, askedAt] = [rows, performance.now()];
    const page = supabase
      .from('messages')
      .select('*')
      .gt(column, from)
      .order(column)
      .order('id')
      .range(start, start + asked - 1)
      .retry(false);
    const { data, error } = await (conversationId
      ? page.eq('conversation_id', conversationId)
      : page);
    rows = nextBatchSize(asked, performance.now() - askedAt, FEWEST_ROWS);
    if (error) throw new Error(error.message, { cause: error });
    const changed = remoteMessage.readAll(data);
    await applyMessageChanges(changed);
    chatsChanged(changed.map((row) => row.conversation_id));
    newest = changed.at(-1)?.[column] ?? newest;
    if (data.length < asked) return newest;
    start += asked - Math.ceil(asked * READ_AGAIN);
  }
}

/**
 * Edits and deletions that were made while this phone was away. They change
 * messages that it holds and bring no others.
 */
export async function syncChanges(
  since: string | null,
  serverTime: string | null,
): Promise<void> {
  if (since === null) return;
  const times = [
    since,
    serverTime ?? '',
    await pull('edited_at', since),
    await pull('deleted_at', since),
  ];
  await writeSyncState(
    KEY,
    times.reduce((a, b) => (a > b ? a : b)),
  );
}

/**
 * In a group that the account was out of for a while, changes were hidden from
 * it. They are asked for when it is back. `held`: the chats that this phone had
 * before it asked for the account's. One that has begun since is no absence.
 */
export async function syncHiddenChanges(
  held: string[],
  memberOf: string[],
  since: string | null,
): Promise<void> {
  if (since === null || memberOf.length === 0) return;
  const isIn = new Set(memberOf);
  await noteAbsences(
    held.filter((id) => !isIn.has(id)),
    since,
  );
  for (const { conversationId, outSince } of await listReturns(memberOf)) {
    await pull('edited_at', outSince, conversationId);
    await pull('deleted_at', outSince, conversationId);
    await settleReturn(conversationId);
  }
}
