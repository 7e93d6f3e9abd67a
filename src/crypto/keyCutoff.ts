import { readChatStart } from '../database/dao/conversationsDao';
import { readSyncState, writeSyncState } from '../database/dao/syncStateDao';
import { serverNow } from '../services/serverClock';

/** The account's devices changed: each chat owes a new key for this time … */
const CUTOFF_KEY = 'rekey_cutoff';
/** … and has made one for that time. */
const doneKey = (conversationId: string) => `rekeyed:${conversationId}`;

/** How far this phone may be wrong about the server's clock. */
const CLOCK_ERROR_MS = 1_000;

/**
 * A device of the account is gone since then: no chat goes on with a key that it
 * has.
 */
export const requireFreshKeys = (since = serverNow()) =>
  writeSyncState(CUTOFF_KEY, since.toISOString());

/** The time for which this chat owes a new key. */
export async function pendingCutoff(
  conversationId: string,
): Promise<string | null> {
  const cutoff = await readSyncState(CUTOFF_KEY);
  if (cutoff === null) return null;
  if (cutoff === (await readSyncState(doneKey(conversationId)))) return null;
  const start = await readChatStart(conversationId);
  // A chat that began later has no key of that device.
  const isLater =
    start !== null && Date.parse(start) > Date.parse(cutoff) + CLOCK_ERROR_MS;
  return isLater ? null : cutoff;
}

export const settleCutoff = (conversationId: string, cutoff: string) =>
  writeSyncState(doneKey(conversationId), cutoff);
