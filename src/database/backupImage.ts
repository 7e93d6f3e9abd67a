import { files } from '../platform/files';
import { sqlite } from '../platform/sqlite';
import type { SqlDatabase } from '../platform/sqlite.types';
import {
  aloneWithDatabase,
  completeSchema,
  getDatabase,
  hasTable,
} from './client';

/**
 * An image of a database with a write-ahead log can't be opened in memory until
 * its header says otherwise.
 */
export function asRollbackJournalImage(image: Uint8Array): Uint8Array {
  const copy = image.slice();
  if (copy.length > 19 && copy[18] === 2 && copy[19] === 2)
    copy.fill(1, 18, 20);
  return copy;
}

async function ownerOf(db: SqlDatabase): Promise<string | null> {
  const row = await db.getFirstAsync<{ user_id: string }>(
    'SELECT user_id FROM local_account_owner WHERE singleton = 1',
  );
  return row?.user_id ?? null;
}

async function checkBackup(backup: SqlDatabase, userId: string): Promise<void> {
  const complete =
    (await hasTable(backup, 'profiles')) &&
    (await hasTable(backup, 'local_account_owner'));
  if (!complete) throw new Error('Backup database schema is invalid.');
  if ((await ownerOf(backup)) !== userId)
    throw new Error('Backup belongs to a different account.');
  const check = await backup.getFirstAsync<{ integrity_check: string }>(
    'PRAGMA integrity_check',
  );
  if (check?.integrity_check !== 'ok')
    throw new Error('Backup database failed its integrity check.');
}

/**
 * Writes a copy of the whole database into a file, after the check that a restore
 * makes.
 */
export async function saveDatabaseTo(
  uri: string,
  userId: string,
): Promise<void> {
  const image = await (await getDatabase()).serializeAsync();
  const copy = await openImage(image);
  try {
    await checkBackup(copy, userId);
  } finally {
    await copy.closeAsync();
  }
  await files.writeAsync(uri, image);
}

const openImage = (image: Uint8Array) =>
  sqlite.deserializeDatabaseAsync(asRollbackJournalImage(image));

async function putBack(image: Uint8Array, db: SqlDatabase): Promise<void> {
  const previous = await openImage(image);
  try {
    await sqlite.copyDatabaseAsync(previous, db);
  } finally {
    await previous.closeAsync();
  }
}

/**
 * Puts a backup in the place of the active account's database. After a failure
 * the former content is back, and the error's message can be shown.
 */
export async function replaceDatabaseFromBackup(
  image: Uint8Array,
  userId: string,
): Promise<void> {
  const backup = await openImage(image);
  try {
    await checkBackup(backup, userId);
    await aloneWithDatabase(async (db) => {
      const former = await db.serializeAsync();
      try {
        await sqlite.copyDatabaseAsync(backup, db);
        await completeSchema(db);
        if ((await ownerOf(db)) !== userId)
          throw new Error('Restored database validation failed.');
      } catch (error) {
        await putBack(former, db).catch((failure: unknown) =>
          console.error('[DB] Backup restore rollback failed:', failure),
        );
        throw error;
      }
    });
  } finally {
    await backup.closeAsync();
  }
}
