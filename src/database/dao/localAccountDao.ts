import { getDatabase } from '../client';

const OWNER_TABLE = `CREATE TABLE IF NOT EXISTS local_account_owner (
  singleton INTEGER PRIMARY KEY CHECK (singleton = 1),
  user_id TEXT NOT NULL
)`;

/** Whose data this file holds; null for a file that nobody has taken yet. */
export async function readLocalOwner(): Promise<string | null> {
  const db = await getDatabase();
  const read = () =>
    db.getFirstAsync<{ user_id: string }>(
      'SELECT user_id FROM local_account_owner WHERE singleton = 1',
    );
  // Only a file that is new lacks the table.
  const row = await read().catch(() => db.execAsync(OWNER_TABLE).then(read));
  return row?.user_id ?? null;
}

export async function recordLocalOwner(userId: string): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `INSERT INTO local_account_owner (singleton, user_id) VALUES (1, ?)
     ON CONFLICT (singleton) DO UPDATE SET user_id = excluded.user_id`,
    [userId],
  );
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
