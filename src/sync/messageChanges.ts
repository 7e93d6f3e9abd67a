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

const KEY = 'message_changes_through';
const ROWS_A_PAGE = 200;
/** One that changes once more meanwhile moves to the end, and all behind it up. */
const ROWS_AGAIN = 20;
/** Changes become visible when they are complete, not in the order of their times. */
const OVERLAP_MS = 60_000;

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

/** Applies what has this time since then. Returns the newest such time. */
async function pull(
  column: 'edited_at' | 'deleted_at',
  since: string,
  conversationId?: string,
): Promise<string> {
  const from = new Date(Date.parse(since) - OVERLAP_MS).toISOString();
  let newest = since;
  for (let start = 0; ; start += ROWS_A_PAGE - ROWS_AGAIN) {
    const page = supabase
      .from('messages')
      .select('*')
      .gt(column, from)
      .order(column)
      .order('id')
      .range(start, start + ROWS_A_PAGE - 1)
      .retry(false);
    const { data, error } = await (conversationId
      ? page.eq('conversation_id', conversationId)
      : page);
    if (error) throw new Error(error.message, { cause: error });
    const rows = remoteMessage.readAll(data);
    await applyMessageChanges(rows);
    chatsChanged(rows.map((row) => row.conversation_id));
    newest = rows.at(-1)?.[column] ?? newest;
    if (data.length < ROWS_A_PAGE) return newest;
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
 * it. They are asked for when it is back.
 */
export async function syncHiddenChanges(
  conversationIds: string[],
  since: string | null,
): Promise<void> {
  if (since === null || conversationIds.length === 0) return;
  await noteAbsences(conversationIds, since);
  for (const { conversationId, outSince } of await listReturns(
    conversationIds,
  )) {
    await pull('edited_at', outSince, conversationId);
    await pull('deleted_at', outSince, conversationId);
    await settleReturn(conversationId);
  }
}
