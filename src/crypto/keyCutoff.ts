import { readChatStart } from '../database/dao/conversationsDao';
import { readSyncState, writeSyncState } from '../database/dao/syncStateDao';
import { serverNow } from '../services/serverClock';

/** The account's devices changed: each chat owes a new key for this time … */
const CUTOFF_KEY = 'rekey_cutoff';
/** … and has made one for that time. */
const doneKey = (conversationId: string) => `rekeyed:${conversationId}`;

/** A device of the account is gone: no chat goes on with a key that it has. */
export const requireFreshKeys = () =>
  writeSyncState(CUTOFF_KEY, serverNow().toISOString());

/** The time for which this chat owes a new key. */
export async function pendingCutoff(
  conversationId: string,
): Promise<string | null> {
  const cutoff = await readSyncState(CUTOFF_KEY);
  const done = await readSyncState(doneKey(conversationId));
  if (cutoff === null || cutoff === done) return null;
  const start = await readChatStart(conversationId);
  // A chat that began later has no key of that device.
  return start !== null && Date.parse(start) > Date.parse(cutoff)
    ? null
    : cutoff;
}

export const settleCutoff = (conversationId: string, cutoff: string) =>
  writeSyncState(doneKey(conversationId), cutoff);
