import type { SqlRunner } from '../../platform/sqlite.types';
import { chunksOf } from '../../utils/chunksOf';
import { inSlices } from '../../utils/inSlices';
import { MEDIA_KEY, MEDIA_RESTORE_PENDING_KEY } from './mediaBackupDao';
import { removeMessages } from './messageRemovalDao';
import { REFUSED, UPLOAD_REFUSED } from './messageRows';
import type { StoredKey } from './sessionKeysDao';
import { FIRST_CATCH_UP_KEY, RESTORE_OFFER_KEY } from './syncStateDao';
import { settleRestoredTodos } from './todosDao';

/**
 * Makes a backup ready to take the place of this phone's database. What the server
 * has comes with the next catch-up, which goes on where the backup was.
 */

const ROWS_AT_ONCE = 200;
const KEYS_AT_ONCE = 500;
const IDS_AT_ONCE = 10_000;

/**
 * Whose notes hold after a restore. A name with a colon at its end stands for all
 * that begin with it. Of any other, this phone's holds where it has one.
 */
const NOTES = {
  /** They say what the backup's chats are, and its settings. */
  ofBackup: [
    FIRST_CATCH_UP_KEY,
    'first_chats',
    'message_changes_through',
    'read_marks',
    'read_marks_through',
    'cleared:',
    'departed:',
    'out_of:',
    'reactions_through:',
    'auto_backup_every',
    'auto_backup_off',
    'auto_backup_network',
    'auto_backup_scope',
    'auto_backup_videos',
    'auto_backup_last_at',
    'auto_backup_last_size',
  ],
  /** Of what is done here, or still to be sent. */
  ofPhone: [
    'appearance_unsent',
    'devices',
    'notification_choices',
    'recording:',
    'rekey_cutoff',
    'rekeyed:',
    'scheduling:',
  ],
  /** Files that live again, what a run had failed at, and what is to be asked anew. */
  ofNobody: [
    'auto_backup_failed_at',
    'auto_backup_failures',
    'devices_known_until',
    'left:',
    'media_deleted_at',
    MEDIA_RESTORE_PENDING_KEY,
    'phone_contacts_server_v1',
    'phone_contacts_synced_at',
    RESTORE_OFFER_KEY,
    'restored_at',
  ],
};

const isOneOf = (...names: string[]) =>
  `substr(key, 1, CASE instr(key, ':') WHEN 0 THEN length(key)
     ELSE instr(key, ':') END) IN (${names.map((name) => `'${name}'`).join(', ')})`;

/**
 * What it had to send may have arrived long ago, or have been given up. It shows as
 * not sent, and leaves only when the person says so.
 */
export async function settleBackup(backup: SqlRunner): Promise<void> {
  await backup.execAsync(`
    UPDATE messages SET sync_status = 'failed' WHERE id = client_message_id;
    UPDATE outbox SET attempt_count = ${REFUSED}, last_error = NULL;
    UPDATE media_upload_queue
      SET attempt_count = ${UPLOAD_REFUSED}, last_error = NULL;
    UPDATE attachments SET local_uri = NULL, copy_acked = 0
      WHERE local_uri IS NOT NULL OR copy_acked <> 0;
    DELETE FROM sync_state WHERE ${isOneOf(...NOTES.ofPhone, ...NOTES.ofNobody)}`);
  await settleRestoredTodos(backup);
}

/**
 * Gives each chat key the form that `reseal` finds for it. Null stands for one that
 * doesn't open, which is as good as missing.
 */
export async function resealSessionKeys(
  backup: SqlRunner,
  reseal: (key: StoredKey) => Promise<string | null>,
): Promise<void> {
  for (let after = 0; ;) {
    const rows = await backup.getAllAsync<StoredKey & { place: number }>(
      `SELECT rowid AS place, conversation_id AS conversationId,
         key_epoch AS epoch, session_key AS stored
       FROM local_session_keys WHERE rowid > ? ORDER BY rowid LIMIT ?`,
      [after, KEYS_AT_ONCE],
    );
    const last = rows.at(-1);
    if (!last) break;
    after = last.place;
    const sealed: [number, string | null][] = [];
    for await (const row of inSlices(rows))
      sealed.push([row.place, await reseal(row)]);
    await backup.runAsync(
      `UPDATE local_session_keys SET session_key = COALESCE(value ->> 1, '')
       FROM json_each(?) WHERE local_session_keys.rowid = value ->> 0`,
      [JSON.stringify(sealed)],
    );
  }
  await backup.runAsync(
    "DELETE FROM local_session_keys WHERE session_key = ''",
  );
}

type Taken = {
  table: string;
  /** Which rows of this phone. */
  rows?: string;
  /** Which of them stay away, as the backup is. */
  unless?: string;
  /** Where the backup has such a row: this phone's takes its place unless said. */
  conflict?: string;
};

const IS_WAITING = `(conversation_id, client_message_id) IN (
  SELECT conversation_id, client_message_id FROM outbox
  UNION ALL SELECT conversation_id, client_message_id FROM media_upload_queue)`;

const IS_IN_BACKUP =
  "(value ->> 'conversation_id') IN (SELECT id FROM conversations)";

/** In this order: what waits takes the place of what the backup had waiting. */
const TAKEN: Taken[] = [
  { table: 'messages', rows: IS_WAITING },
  { table: 'attachments', rows: 'local_uri IS NOT NULL' },
  { table: 'outbox' },
  { table: 'media_upload_queue' },
  { table: 'receipt_queue' },
  { table: 'drafts' },
  { table: 'todos', rows: 'dirty <> 0' },
  // A deleted chat comes back only where the backup has it.
  {
    table: 'conversation_sync_cursors',
    rows: 'conversation_id IN (SELECT conversation_id FROM deleted_conversations)',
    unless: IS_IN_BACKUP,
  },
  { table: 'deleted_conversations', unless: IS_IN_BACKUP },
  { table: 'local_session_keys', conflict: 'NOTHING' },
  { table: 'security_notices', conflict: 'NOTHING' },
  {
    // Never to be seen a second time.
    table: 'view_once_state',
    conflict: `UPDATE SET opened_at = COALESCE(opened_at, excluded.opened_at),
      peer_opened_at = COALESCE(peer_opened_at, excluded.peer_opened_at),
      synced = MAX(synced, excluded.synced)`,
  },
  {
    // A phone that has just met a device must not forget other keys that it had.
    table: 'pinned_devices',
    conflict: `UPDATE SET user_id = excluded.user_id, platform = excluded.platform,
      signing_public_key = excluded.signing_public_key,
      kx_public_key = excluded.kx_public_key, signs_since = excluded.signs_since,
      first_seen_at = excluded.first_seen_at, changed_at = excluded.changed_at
      WHERE excluded.first_seen_at <= first_seen_at`,
  },
  {
    table: 'sync_state',
    rows: `NOT ${isOneOf(...NOTES.ofBackup, ...NOTES.ofNobody)}`,
    // The media key opens the copies that were made with it, and of a sealed chat
    // the earliest time is the safe one.
    conflict: `UPDATE SET value = excluded.value
      WHERE key <> '${MEDIA_KEY}'
        AND NOT (key LIKE 'sealed:%' AND value < excluded.value)`,
  },
];

/** Numbers of their own queue, which mean something else in the other. */
const OWN_NUMBERS = ['media_upload_queue', 'receipt_queue'];

async function take(
  { table, rows = 'true', unless = 'false', conflict }: Taken,
  backup: SqlRunner,
  live: SqlRunner,
): Promise<void> {
  const info = await backup.getAllAsync<{ name: string }>(
    'SELECT name FROM pragma_table_info(?)',
    [table],
  );
  const columns = info
    .map(({ name }) => name)
    .filter((name) => name !== 'id' || !OWN_NUMBERS.includes(table));
  const replace = columns
    .map((name) => `${name} = excluded.${name}`)
    .join(', ');
  for (let after = 0; ;) {
    const found = await live.getAllAsync<{ _place: number }>(
      `SELECT rowid AS _place, ${columns.join(', ')} FROM ${table}
       WHERE rowid > ? AND ${rows} ORDER BY rowid LIMIT ${ROWS_AT_ONCE}`,
      [after],
    );
    const last = found.at(-1);
    if (!last) return;
    after = last._place;
    await backup.runAsync(
      `INSERT INTO ${table} (${columns.join(', ')})
       SELECT ${columns.map((name) => `value ->> '${name}'`).join(', ')}
       FROM json_each(?) WHERE NOT ${unless}
       ON CONFLICT DO ${conflict ?? `UPDATE SET ${replace}`}`,
      [JSON.stringify(found)],
    );
  }
}

/** The server can't say what those have read who keep that to themselves. */
async function takeReadMarks(
  backup: SqlRunner,
  live: SqlRunner,
): Promise<void> {
  const newest = await backup.getFirstAsync<{ time: string | null }>(
    'SELECT MAX(created_at) AS time FROM local_message_state',
  );
  await take(
    {
      table: 'local_message_state',
      rows: `is_read = 1 AND created_at >= '${newest?.time ?? ''}'`,
    },
    backup,
    live,
  );
}

/** No text leaves readable because an old backup knows its chat as such. */
async function raiseEncryption(
  backup: SqlRunner,
  live: SqlRunner,
): Promise<void> {
  const chats = await live.getAllAsync(
    `SELECT id, encryption_version AS version, current_epoch AS epoch
     FROM conversations WHERE encryption_version > 0`,
  );
  await backup.runAsync(
    `UPDATE conversations SET
       encryption_version = MAX(encryption_version, value ->> 'version'),
       current_epoch = MAX(current_epoch, value ->> 'epoch')
     FROM json_each(?) WHERE conversations.id = value ->> 'id'`,
    [JSON.stringify(chats)],
  );
}

/** Copies under another media key than the backup's are of no use to it. */
async function forgetForeignCopies(
  backup: SqlRunner,
  live: SqlRunner,
): Promise<void> {
  const [own, other] = await Promise.all(
    [backup, live].map((db) =>
      db.getFirstAsync<{ value: string }>(
        'SELECT value FROM sync_state WHERE key = ?',
        [MEDIA_KEY],
      ),
    ),
  );
  if (own?.value !== other?.value)
    await backup.execAsync(
      'UPDATE attachments SET backed_up_at = NULL WHERE local_uri IS NOT NULL',
    );
}

/** What only this phone has: from here on nothing may change in its database. */
export async function takeOver(
  backup: SqlRunner,
  live: SqlRunner,
): Promise<void> {
  for (const taken of TAKEN) await take(taken, backup, live);
  await forgetForeignCopies(backup, live);
  await takeReadMarks(backup, live);
  await raiseEncryption(backup, live);
  // The server is still to be told to delete them.
  await removeMessages(
    backup,
    `(m.conversation_id, m.client_message_id) IN (
       SELECT substr(key, 9, 36), substr(key, 46) FROM sync_state
       WHERE key > 'removed:' AND key < 'removed;' AND value = '')`,
    [],
  );
  // The server has these messages, and perhaps their files: it is asked for those.
  await backup.execAsync(`
    DELETE FROM attachments WHERE local_uri IS NULL AND id <> message_id
      AND id IN (SELECT client_message_id FROM media_upload_queue);
    DELETE FROM sync_state WHERE ${isOneOf('left:')}`);
}

/**
 * Of the files that aren't here those with a copy in the bucket are marked, and are to
 * come back. Of one that lies here, this phone knows whether its copy is of use.
 */
export async function markCopies(
  backup: SqlRunner,
  ids: string[],
  now: string,
): Promise<void> {
  await backup.execAsync('CREATE TEMP TABLE copies (id TEXT PRIMARY KEY)');
  for (const some of chunksOf(ids, IDS_AT_ONCE))
    await backup.runAsync(
      'INSERT OR IGNORE INTO copies SELECT value FROM json_each(?)',
      [JSON.stringify(some)],
    );
  await backup.runAsync(
    `UPDATE attachments
     SET backed_up_at = CASE WHEN backed_up_at IS NULL THEN ? END
     WHERE (backed_up_at IS NOT NULL) <> (id IN (SELECT id FROM copies))
       AND (backed_up_at IS NOT NULL OR local_uri IS NULL)`,
    [now],
  );
  await backup.execAsync('DROP TABLE copies');
  await backup.runAsync('INSERT OR REPLACE INTO sync_state VALUES (?, ?)', [
    MEDIA_RESTORE_PENDING_KEY,
    now,
  ]);
}

export async function countMessages(backup: SqlRunner): Promise<number> {
  const row = await backup.getFirstAsync<{ count: number }>(
    'SELECT COUNT(*) AS count FROM messages',
  );
  return row?.count ?? 0;
}
