import { t } from '../i18n';
import { files } from '../platform/files';
import { isOutOfRoom } from '../platform/outOfRoom';
import { sqlite } from '../platform/sqlite';
import type { SqlDatabase } from '../platform/sqlite.types';
import {
  aloneUntilRestart,
  completeSchema,
  hasTable,
  withConnection,
} from './client';

async function ownerOf(db: SqlDatabase): Promise<string | null> {
  const row = await db.getFirstAsync<{ user_id: string }>(
    'SELECT user_id FROM local_account_owner WHERE singleton = 1',
  );
  return row?.user_id ?? null;
}

/** No such file can take the place of the database. */
export class InvalidBackupError extends Error {}

async function faultOf(backup: SqlDatabase, userId: string) {
  const isComplete =
    (await hasTable(backup, 'profiles')) &&
    (await hasTable(backup, 'local_account_owner'));
  if (!isComplete) return 'schemaInvalid';
  if ((await ownerOf(backup)) !== userId) return 'otherAccount';
  const check = await backup.getFirstAsync<{ integrity_check: string }>(
    'PRAGMA integrity_check(1)',
  );
  return check?.integrity_check === 'ok' ? null : 'integrityFailed';
}

async function checkBackup(backup: SqlDatabase, userId: string): Promise<void> {
  const fault = await faultOf(backup, userId).catch((error: unknown) => {
    if (isOutOfRoom(error)) throw error;
    // What is damaged may not even be read.
    return 'integrityFailed' as const;
  });
  if (fault) throw new InvalidBackupError(t('backup', fault));
}

/**
 * Writes a copy of the whole database into a file, which stays only when it passes
 * the check that a restore makes. Everything else goes on meanwhile.
 */
export async function saveDatabaseTo(
  uri: string,
  userId: string,
): Promise<void> {
  await files.removeAsync(uri);
  const copy = await sqlite.openFileAsync(uri);
  try {
    await withConnection((db) => sqlite.copyDatabaseAsync(db, copy));
    await checkBackup(copy, userId);
    await copy.closeAsync();
  } catch (error) {
    await copy.closeAsync().catch(() => undefined);
    await files.removeAsync(uri);
    throw error;
  }
}

export type Restoring<T> = {
  /** What can be done before anybody has to wait. */
  prepare: (backup: SqlDatabase) => Promise<void>;
  /** What it takes over from the database that it is to replace. */
  complete: (backup: SqlDatabase, live: SqlDatabase) => Promise<T>;
};

/**
 * Puts the database in a file in the place of the active account's, by one last
 * step. Nobody else reaches that one from then on until the restart. After a failure
 * it is as it was, and the error's message can be shown.
 */
export async function replaceDatabaseFromBackup<T>(
  uri: string,
  userId: string,
  { prepare, complete }: Restoring<T>,
): Promise<T> {
  const backup = await sqlite.openFileAsync(uri);
  try {
    await checkBackup(backup, userId);
    // Whatever ends this, the file goes and not what is in use.
    await backup.execAsync(
      'PRAGMA synchronous = OFF; PRAGMA temp_store = MEMORY',
    );
    await completeSchema(backup);
    await prepare(backup);
    return await aloneUntilRestart(async (live) => {
      const result = await complete(backup, live);
      await replaceContent(backup, live);
      return result;
    });
  } finally {
    await backup.closeAsync().catch(() => undefined);
  }
}

/** A copy that SQLite couldn't begin passes for one that succeeded. */
async function replaceContent(
  backup: SqlDatabase,
  live: SqlDatabase,
): Promise<void> {
  const mark = `${Date.now()}`;
  await backup.runAsync(
    "INSERT OR REPLACE INTO sync_state VALUES ('restored_at', ?)",
    [mark],
  );
  try {
    await sqlite.copyDatabaseAsync(backup, live);
  } catch (cause) {
    throw new Error(t('backup', 'noRoom'), { cause });
  }
  const row = await live.getFirstAsync(
    "SELECT 1 FROM sync_state WHERE key = 'restored_at' AND value = ?",
    [mark],
  );
  if (!row) throw new Error(t('backup', 'restoreFailed'));
}
