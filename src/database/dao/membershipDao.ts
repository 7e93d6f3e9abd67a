import { getDatabase } from '../client';
import type { Membership } from '../records';
import { forgetReason, refuseAll } from './outboxDao';
import { readSyncState } from './syncStateDao';

const PREFIX = 'departed:';

export type Departure = {
  conversationId: string;
  how: Exclude<Membership, 'in'>;
};

/** `chat`: the column that names the group which the user may be out of. */
export const IS_OUT = (chat: string) => `EXISTS (
  SELECT 1 FROM sync_state WHERE key = '${PREFIX}' || ${chat})`;

/** How the user got out of it; null while they are in. */
export const DEPARTURE = (chat: string) => `(
  SELECT value FROM sync_state WHERE key = '${PREFIX}' || ${chat})`;

export function toMembership(departure: string | null): Membership {
  if (departure === null) return 'in';
  return departure === 'removed' ? 'removed' : 'left';
}

/** Of the user in a chat that this phone holds. */
export const readMembership = async (
  conversationId: string,
): Promise<Membership> =>
  toMembership(await readSyncState(PREFIX + conversationId));

/** Those that this phone holds and believes the user to be in. */
export async function listGroups(): Promise<string[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string }>(
    `SELECT id FROM conversations WHERE kind = 'group' AND NOT ${IS_OUT('id')}`,
  );
  return rows.map(({ id }) => id);
}

/**
 * Nothing that waits for these groups is tried any more; `reason` says why. Returns
 * those in which something waited.
 */
export async function storeDepartures(
  departures: Departure[],
  reason: string,
): Promise<string[]> {
  const db = await getDatabase();
  return db.withTransactionAsync(async (tx) => {
    await tx.runAsync(
      `INSERT INTO sync_state (key, value)
       SELECT '${PREFIX}' || (value ->> 'conversationId'), value ->> 'how'
       FROM json_each(?) WHERE true
       ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
      [JSON.stringify(departures)],
    );
    const chats = departures.map(({ conversationId }) => conversationId);
    return refuseAll(tx, chats, reason);
  });
}

/**
 * What was refused waits until the person tries again: by now they may have given it
 * up. Only the `reason` of that time holds no more. Returns the groups that were left.
 */
export async function storeReturns(
  memberOf: string[],
  reason: string,
): Promise<string[]> {
  const db = await getDatabase();
  return db.withTransactionAsync(async (tx) => {
    const rows = await tx.getAllAsync<{ id: string }>(
      `DELETE FROM sync_state
       WHERE key IN (SELECT '${PREFIX}' || value FROM json_each(?))
       RETURNING substr(key, ${PREFIX.length + 1}) AS id`,
      [JSON.stringify(memberOf)],
    );
    const chats = rows.map(({ id }) => id);
    if (chats.length > 0) await forgetReason(tx, chats, reason);
    return chats;
  });
}
