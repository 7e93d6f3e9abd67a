import { getDatabase } from '../client';
import { typesInSql } from './messageRows';

/** Which files have a copy in the backup, under the media key of this database. */

const VIEW_ONCE = typesInSql(({ viewOnce }) => viewOnce !== null);
const VIDEO = "a.mime_type LIKE 'video/%'";

/** What opens once is in no backup, or a restore would show it again. */
const KEPT = `attachments AS a JOIN messages AS m ON m.id = a.message_id
  AND m.message_type NOT IN (${VIEW_ONCE})`;

export type FileToBackUp = { id: string; localUri: string };

/** The newest first. */
export async function getAttachmentsToBackUp(
  includeVideos: boolean,
): Promise<FileToBackUp[]> {
  const db = await getDatabase();
  // What is still being prepared is replaced by another file soon.
  const rows = await db.getAllAsync<{ id: string; local_uri: string }>(
    `SELECT a.id, a.local_uri FROM ${KEPT}
     WHERE a.local_uri IS NOT NULL AND a.backed_up_at IS NULL
       AND (? OR NOT ${VIDEO})
       AND NOT EXISTS (SELECT 1 FROM media_upload_queue
         WHERE client_message_id = a.id AND preparation IS NOT NULL)
     ORDER BY a.created_at DESC`,
    [includeVideos],
  );
  return rows.map((row) => ({ id: row.id, localUri: row.local_uri }));
}

/** What a backup of all files on this phone comes to. */
export async function getLocalMediaBytes(
  includeVideos: boolean,
): Promise<{ bytes: number; files: number }> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ bytes: number; files: number }>(
    `SELECT COALESCE(SUM(a.byte_size), 0) AS bytes, COUNT(*) AS files
     FROM ${KEPT} WHERE a.local_uri IS NOT NULL AND (? OR NOT ${VIDEO})`,
    [includeVideos],
  );
  return row ?? { bytes: 0, files: 0 };
}

export async function markAttachmentsBackedUp(ids: string[]): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `UPDATE attachments SET backed_up_at = ?
     WHERE id IN (SELECT value FROM json_each(?))`,
    [new Date().toISOString(), JSON.stringify(ids)],
  );
}

export async function clearAttachmentsBackedUp(ids: string[]): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `UPDATE attachments SET backed_up_at = NULL
     WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(ids)],
  );
}

export async function getBackedUpAttachmentIds(): Promise<string[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string }>(
    'SELECT id FROM attachments WHERE backed_up_at IS NOT NULL',
  );
  return rows.map(({ id }) => id);
}

export async function countBackedUpAttachments(): Promise<number> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ count: number }>(
    'SELECT COUNT(*) AS count FROM attachments WHERE backed_up_at IS NOT NULL',
  );
  return row?.count ?? 0;
}

/** Of these ids those that still belong to an attachment. */
export async function findAttachments(ids: string[]): Promise<string[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string }>(
    'SELECT id FROM attachments WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(ids)],
  );
  return rows.map(({ id }) => id);
}

/** The newest first. */
export async function getAttachmentsToRestoreFromBackup(): Promise<string[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string }>(
    `SELECT a.id FROM ${KEPT}
     WHERE a.backed_up_at IS NOT NULL AND a.local_uri IS NULL
     ORDER BY a.created_at DESC`,
  );
  return rows.map(({ id }) => id);
}

export const MEDIA_KEY = 'backup_media_key';
/** What was stored before, by the server's clock, may be of another key. */
const COPIES_SINCE = 'media_copies_since';
/** Stands from a restore until all backed-up files are here again. */
export const MEDIA_RESTORE_PENDING_KEY = 'media_restore_pending';

/** With a new key no copy counts: they were made under another. */
export async function storeMediaKey(key: string, now: string): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync(async (tx) => {
    await tx.runAsync(
      'UPDATE attachments SET backed_up_at = NULL WHERE backed_up_at IS NOT NULL',
    );
    await tx.runAsync(
      `INSERT OR REPLACE INTO sync_state (key, value)
       VALUES ('${MEDIA_KEY}', ?), ('${COPIES_SINCE}', ?)`,
      [key, now],
    );
  });
}

/**
 * From when on copies are surely of this database's key; null while those of a
 * restored one are still looked through.
 */
export async function readCopiesSince(): Promise<string | null> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ since: string | null }>(
    `SELECT value AS since FROM sync_state WHERE key = '${COPIES_SINCE}'
       AND NOT EXISTS (SELECT 1 FROM sync_state
         WHERE key = '${MEDIA_RESTORE_PENDING_KEY}')`,
  );
  return row?.since ?? null;
}

export async function finishMediaRestore(now: string): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync(async (tx) => {
    await tx.runAsync(
      `DELETE FROM sync_state WHERE key = '${MEDIA_RESTORE_PENDING_KEY}'`,
    );
    await tx.runAsync(
      `INSERT OR REPLACE INTO sync_state (key, value)
       VALUES ('${COPIES_SINCE}', ?)`,
      [now],
    );
  });
}

/** Not for a restore after which the person has deleted all media. */
export async function isMediaRestoreWanted(): Promise<boolean> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ wanted: number }>(
    `SELECT value > COALESCE((SELECT value FROM sync_state
       WHERE key = 'media_deleted_at'), '') AS wanted
     FROM sync_state WHERE key = '${MEDIA_RESTORE_PENDING_KEY}'`,
  );
  return row?.wanted === 1;
}
