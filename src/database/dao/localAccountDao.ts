import { getDatabase } from '../client';
import { RESTORE_OFFER_KEY } from './syncStateDao';

const OWNER_TABLE = `CREATE TABLE IF NOT EXISTS local_account_owner (
  singleton INTEGER PRIMARY KEY CHECK (singleton = 1),
  user_id TEXT NOT NULL
)`;

type LocalOwner = {
  userId: string;
  /** They may have a backup, and weren't asked about it yet. */
  isRestoreOffered: boolean;
};

/** Whose data this file holds; null for a file that nobody has taken yet. */
export async function readLocalOwner(): Promise<LocalOwner | null> {
  const db = await getDatabase();
  const read = () =>
    db.getFirstAsync<{ user_id: string; offered: number }>(
      `SELECT user_id,
         EXISTS (SELECT 1 FROM sync_state WHERE key = ?) AS offered
       FROM local_account_owner WHERE singleton = 1`,
      [RESTORE_OFFER_KEY],
    );
  // Only a file that is new lacks the table.
  const row = await read().catch(() => db.execAsync(OWNER_TABLE).then(read));
  return row && { userId: row.user_id, isRestoreOffered: row.offered === 1 };
}

/** At once with the offer of their backup: nobody would make it later. */
export async function recordLocalOwner(
  userId: string,
  now: string,
): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync(async (tx) => {
    await tx.runAsync(
      `INSERT INTO local_account_owner (singleton, user_id) VALUES (1, ?)
       ON CONFLICT (singleton) DO UPDATE SET user_id = excluded.user_id`,
      [userId],
    );
    await tx.runAsync(
      `INSERT INTO sync_state (key, value) VALUES (?, ?)
       ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
      [RESTORE_OFFER_KEY, now],
    );
  });
}

/**
 * Leaves nothing of the former owner: all rows go, or none. Their name goes last, so
 * that the next start finishes what was cut short.
 */
export async function emptyDatabase(): Promise<void> {
  const db = await getDatabase();
  const hadOwner = (await readLocalOwner()) !== null;
  const removed = await db.withTransactionAsync(async (tx) => {
    const tables = await tx.getAllAsync<{ name: string }>(
      `SELECT name FROM sqlite_master WHERE type = 'table'
       AND name NOT LIKE 'sqlite_%' AND name <> 'local_account_owner'`,
    );
    let rows = 0;
    for (const { name } of tables)
      rows += (await tx.runAsync(`DELETE FROM ${name}`)).changes;
    return rows;
  });
  // A new file would be written once more for nothing.
  if (!hadOwner && removed === 0) return;
  try {
    // Deleted rows stay in the file's free pages until it is written anew.
    await db.execAsync('VACUUM');
  } catch (error) {
    console.warn('[DB] Could not shrink the emptied file:', error);
  }
  await db.runAsync('DELETE FROM local_account_owner');
}
