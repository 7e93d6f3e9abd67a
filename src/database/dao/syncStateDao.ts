import { getDatabase } from '../client';

/** Small notes of the account on this phone: times of last runs, marks, cursors. */
export async function readSyncState(key: string): Promise<string | null> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ value: string }>(
    'SELECT value FROM sync_state WHERE key = ?',
    [key],
  );
  return row?.value ?? null;
}

/** Several at once. One that isn't there is missing from the answer. */
export async function readSyncStates<Key extends string>(
  keys: readonly Key[],
): Promise<Partial<Record<Key, string>>> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ key: Key; value: string }>(
    `SELECT key, value FROM sync_state
     WHERE key IN (${keys.map(() => '?').join()})`,
    [...keys],
  );
  const found: Partial<Record<Key, string>> = {};
  for (const { key, value } of rows) found[key] = value;
  return found;
}

export async function writeSyncState(
  key: string,
  value: string,
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `INSERT INTO sync_state (key, value) VALUES (?, ?)
     ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
    [key, value],
  );
}

/** Only while it says what it said when it was read. */
export async function replaceSyncState(
  key: string,
  known: string,
  value: string,
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    'UPDATE sync_state SET value = ? WHERE key = ? AND value = ?',
    [value, key, known],
  );
}

export async function removeSyncState(key: string): Promise<void> {
  const db = await getDatabase();
  await db.runAsync('DELETE FROM sync_state WHERE key = ?', [key]);
}

export async function listSyncStateKeys(prefix: string): Promise<string[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ key: string }>(
    'SELECT key FROM sync_state WHERE substr(key, 1, ?) = ?',
    [prefix.length, prefix],
  );
  return rows.map(({ key }) => key);
}

/**
 * Stands from when a database gets its owner until they have restored a backup, have
 * declined to, or have none.
 */
export const RESTORE_OFFER_KEY = 'restore_offer';

/** Of the newest backup of the chats. */
export const LAST_BACKUP_AT_KEY = 'auto_backup_last_at';
export const LAST_BACKUP_SIZE_KEY = 'auto_backup_last_size';

/** Stands from the first start until all that the account has is here. */
export const FIRST_CATCH_UP_KEY = 'first_catch_up';

export async function isFirstCatchUpDue(): Promise<boolean> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ due: number }>(
    `SELECT NOT EXISTS (SELECT 1 FROM conversations)
       OR EXISTS (SELECT 1 FROM sync_state WHERE key = ?) AS due`,
    [FIRST_CATCH_UP_KEY],
  );
  return row?.due === 1;
}
