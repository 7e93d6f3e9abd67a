import type { SqlRunner } from '../../platform/sqlite.types';
import type {
  RemoteAttachment,
  RemoteMessage,
} from '../../services/backendRows';
import { callsChanged } from '../../services/callChanges';
import { getDatabase } from '../client';
import { mergeRemoteAttachments } from './attachmentsDao';
import { recordCallEntries } from './callHistoryDao';
import { deleteImports, importIdOf } from './importedMessagesDao';
import { STATUS_FROM_RECEIPTS } from './outboxDao';
import { markReadElsewhere } from './readMarksDao';
import { queueDeliveredReceipts } from './receiptQueueDao';

const FIELDS = [
  'id',
  'client_message_id',
  'conversation_id',
  'sender_id',
  'message_type',
  'content',
  'encryption_version',
  'key_epoch',
  'reply_to_message_id',
  'edited_at',
  'deleted_at',
  'expires_at',
  'created_at',
] as const;
const COLUMNS = FIELDS.join(', ');

/** One statement takes any number of rows: a browser pays for each statement. */
const asJson = (rows: RemoteMessage[]) =>
  JSON.stringify(
    rows.map((row) =>
      FIELDS.map((field) =>
        field === 'content' && row.encryption_version > 0
          ? (row.ciphertext ?? row.content)
          : row[field],
      ),
    ),
  );
const INCOMING = `WITH incoming AS MATERIALIZED (SELECT
  ${FIELDS.map((field, index) => `value ->> ${index} AS ${field}`).join(', ')}
  FROM json_each(?))`;

const IS_HELD = `EXISTS (SELECT 1 FROM messages AS held
  WHERE held.conversation_id = incoming.conversation_id
    AND held.client_message_id = incoming.client_message_id)`;

/**
 * All up to the cursor was stored once, and later ones that the user deleted
 * here are remembered: what is missing of these was deleted and stays so, unless
 * it was cleared away with the rest.
 */
const IS_NEW = `incoming.id IN (SELECT id FROM cleared_messages)
  OR incoming.created_at > COALESCE((
    SELECT last_synced_created_at FROM conversation_sync_cursors AS cursor
    WHERE cursor.conversation_id = incoming.conversation_id), '')
  AND NOT EXISTS (SELECT 1 FROM sync_state WHERE key = 'removed:'
    || incoming.conversation_id || ':' || incoming.client_message_id)`;

/** An answer read before an edit or a deletion doesn't undo it. */
const IS_CURRENT = `messages.deleted_at IS NULL AND (
  excluded.deleted_at IS NOT NULL
  OR COALESCE(excluded.edited_at, '') >= COALESCE(messages.edited_at, ''))`;
const current = (field: string) =>
  `${field} = CASE WHEN ${IS_CURRENT} THEN excluded.${field}
     ELSE messages.${field} END`;

/** What was sealed is never replaced by something that the server can write. */
export const STAYS_SEALED = `excluded.deleted_at IS NOT NULL
  OR excluded.encryption_version >= messages.encryption_version`;

/**
 * Remembers the server's time of each chat's first sealed message. Returns the
 * chats of which more is sealed than was known.
 */
async function noteSealed(
  tx: SqlRunner,
  rows: RemoteMessage[],
): Promise<string[]> {
  const since = new Map<string, string>();
  for (const { encryption_version, conversation_id, created_at } of rows) {
    const known = since.get(conversation_id);
    if (encryption_version > 0 && !(known && known <= created_at))
      since.set(conversation_id, created_at);
  }
  if (since.size === 0) return [];
  const changed = await tx.getAllAsync<{ chat: string }>(
    `INSERT INTO sync_state (key, value)
     SELECT 'sealed:' || (value ->> 0), value ->> 1 FROM json_each(?) WHERE true
     ON CONFLICT (key) DO UPDATE SET value = excluded.value
     WHERE excluded.value < value
     RETURNING substr(key, 8) AS chat`,
    [JSON.stringify([...since])],
  );
  return changed.map(({ chat }) => chat);
}

/** The server may have kept back all that others sealed, but not what this phone did. */
const noteOwnSealed = (tx: SqlRunner, chats: string[]) =>
  tx.runAsync(
    `INSERT INTO sync_state (key, value)
     SELECT 'sealed:' || chat.value, since FROM (
       SELECT value, (SELECT MIN(created_at) FROM messages
         WHERE conversation_id = value AND id <> client_message_id
           AND encryption_version > 0 AND content IS NOT NULL
           AND deleted_at IS NULL) AS since
       FROM json_each(?)
       WHERE NOT EXISTS (
         SELECT 1 FROM sync_state WHERE key = 'sealed:' || json_each.value)
     ) AS chat WHERE since IS NOT NULL`,
    [JSON.stringify(chats)],
  );

/** Where the sealed text of a message would stand, before one that came readable. */
export const CAME_READABLE = 'readable:';

/**
 * Once a chat is encrypted nobody writes readable messages in it, except the
 * server its notes. Any other of these counts as sealed, and no key opens it. The
 * server chooses ids: by its own one alone nothing passes for a text that waits here.
 */
export const LOCK_FOREIGN_WORDS = (which: string) =>
  `UPDATE messages SET encryption_version = 1,
     key_epoch = MAX(1, COALESCE((
       SELECT current_epoch FROM conversations WHERE id = conversation_id), 1)),
     content = '${CAME_READABLE}' || COALESCE(content, '')
   WHERE ${which}
     AND encryption_version <= 0 AND message_type <> 'system'
     AND deleted_at IS NULL
     AND NOT (id = client_message_id AND sync_status IN ('sending', 'failed'))
     AND created_at > (SELECT value FROM sync_state
       WHERE key = 'sealed:' || conversation_id)`;

/** A moved chat goes with its card, also where only the card was cleared away. */
async function deleteImportsOf(
  tx: SqlRunner,
  rows: RemoteMessage[],
): Promise<void> {
  const gone = rows
    .filter((row) => row.deleted_at !== null)
    .map((row) =>
      importIdOf({
        conversationId: row.conversation_id,
        clientMessageId: row.client_message_id,
      }),
    );
  if (gone.length > 0)
    await deleteImports(tx, 'SELECT value FROM json_each(?)', [
      JSON.stringify(gone),
    ]);
}

async function lockForeignWords(
  tx: SqlRunner,
  rows: RemoteMessage[],
): Promise<void> {
  const chats = await noteSealed(tx, rows);
  const readable = rows.filter(({ encryption_version: v }) => v <= 0);
  if (chats.length === 0 && readable.length === 0) return;
  await noteOwnSealed(tx, [
    ...new Set(readable.map((row) => row.conversation_id)),
  ]);
  await tx.runAsync(
    LOCK_FOREIGN_WORDS(`(id IN (SELECT value FROM json_each(?))
      OR conversation_id IN (SELECT value FROM json_each(?)))`),
    [JSON.stringify(readable.map(({ id }) => id)), JSON.stringify(chats)],
  );
}

/**
 * Takes over rows of the server. The phone's own marks stay, and a status never
 * goes back. `insert: false` only changes messages that the phone holds.
 */
async function mergeRemoteMessages(
  tx: SqlRunner,
  rows: RemoteMessage[],
  { insert = true } = {},
): Promise<void> {
  if (rows.length === 0) return;
  const incoming = asJson(rows);
  await tx.runAsync(
    `${INCOMING}
     INSERT INTO messages (${COLUMNS}, sync_status)
     SELECT ${COLUMNS}, COALESCE((SELECT sync_status FROM cleared_messages
       WHERE id = incoming.id), ${STATUS_FROM_RECEIPTS('incoming.id')})
     FROM incoming
     WHERE ${insert ? `(${IS_NEW}) OR ` : ''}${IS_HELD}
     ON CONFLICT (conversation_id, client_message_id) DO UPDATE SET
       ${['content', 'encryption_version', 'key_epoch'].map(current).join(', ')},
       ${current('edited_at')}, ${current('deleted_at')},
       id = excluded.id, created_at = excluded.created_at,
       expires_at = excluded.expires_at,
       sync_status = CASE messages.id WHEN excluded.id THEN messages.sync_status
         ELSE ${STATUS_FROM_RECEIPTS('excluded.id')} END
     WHERE ${STAYS_SEALED}`,
    [incoming],
  );
  await lockForeignWords(tx, rows);
  await deleteImportsOf(tx, rows);
  await tx.runAsync(
    `DELETE FROM cleared_messages
     WHERE id IN (SELECT value ->> 0 FROM json_each(?))`,
    [incoming],
  );
}

/** Edits and deletions of messages that this phone holds; it gets no others. */
export async function applyMessageChanges(
  rows: RemoteMessage[],
): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync((tx) =>
    mergeRemoteMessages(tx, rows, { insert: false }),
  );
}

type MessageName = Pick<
  RemoteMessage,
  'id' | 'client_message_id' | 'conversation_id' | 'created_at'
>;

/** Those that a catch-up would bring: neither here nor deleted here. */
export async function listMissedMessages(
  rows: MessageName[],
): Promise<string[]> {
  if (rows.length === 0) return [];
  const db = await getDatabase();
  const names = rows.map((row) => [
    row.id,
    row.client_message_id,
    row.conversation_id,
    row.created_at,
  ]);
  const missed = await db.getAllAsync<{ id: string }>(
    `WITH incoming AS MATERIALIZED (SELECT value ->> 0 AS id,
       value ->> 1 AS client_message_id, value ->> 2 AS conversation_id,
       value ->> 3 AS created_at FROM json_each(?))
     SELECT id FROM incoming WHERE (${IS_NEW}) AND NOT ${IS_HELD}`,
    [JSON.stringify(names)],
  );
  return missed.map(({ id }) => id);
}

export async function listAbsentMessages(ids: string[]): Promise<string[]> {
  const db = await getDatabase();
  const absent = await db.getAllAsync<{ id: string }>(
    `SELECT value AS id FROM json_each(?)
     WHERE value NOT IN (SELECT id FROM messages)`,
    [JSON.stringify(ids)],
  );
  return absent.map(({ id }) => id);
}

export type SyncCursor = { conversationId: string; createdAt: string };

/** A chat that was cleared is read again from its beginning. */
async function fetchClearedFrom(
  tx: SqlRunner,
  cursors: SyncCursor[],
): Promise<void> {
  await tx.runAsync(
    `UPDATE sync_state SET value = incoming.value ->> 'createdAt'
     FROM json_each(?) AS incoming
     WHERE sync_state.key = 'cleared:' || (incoming.value ->> 'conversationId')`,
    [JSON.stringify(cursors)],
  );
}

/** A cursor never moves back. */
export async function moveCursors(
  tx: SqlRunner,
  cursors: SyncCursor[],
): Promise<void> {
  await tx.runAsync(
    `INSERT INTO conversation_sync_cursors
       (conversation_id, last_synced_created_at, updated_at)
     SELECT value ->> 'conversationId', value ->> 'createdAt', ?
     FROM json_each(?) WHERE true
     ON CONFLICT (conversation_id) DO UPDATE SET
       last_synced_created_at = excluded.last_synced_created_at,
       updated_at = excluded.updated_at
     WHERE excluded.last_synced_created_at > last_synced_created_at`,
    [new Date().toISOString(), JSON.stringify(cursors)],
  );
  await fetchClearedFrom(tx, cursors);
  // What the cursor has passed can't come back any more.
  await tx.runAsync(
    `DELETE FROM sync_state
     WHERE key > 'removed:' AND key < 'removed;' AND value <> '' AND value <= (
       SELECT last_synced_created_at FROM conversation_sync_cursors
       WHERE conversation_id = substr(key, 9, 36))`,
  );
}

export type Received = {
  userId: string;
  cursors?: SyncCursor[];
  attachments?: RemoteAttachment[];
};

/**
 * Rows of the server with all that follows from them, or nothing of it: the
 * delivered receipts of others' messages are queued, and the cursors move.
 */
export async function storeRemoteMessages(
  rows: RemoteMessage[],
  { userId, cursors = [], attachments = [] }: Received,
): Promise<void> {
  const db = await getDatabase();
  const isCallNew = await db.withTransactionAsync(async (tx) => {
    await mergeRemoteMessages(tx, rows);
    await mergeRemoteAttachments(tx, attachments);
    const received = rows
      .filter((row) => row.sender_id !== userId)
      .map((row) => row.id);
    // What is announced live is newer than all that was read anywhere.
    if (cursors.length > 0) await markReadElsewhere(tx, received, userId);
    await queueDeliveredReceipts(tx, received, userId);
    if (cursors.length > 0) await moveCursors(tx, cursors);
    return recordCallEntries(tx, rows, userId);
  });
  if (isCallNew) callsChanged();
}

/** Every chat to ask for, the ones deleted on this phone included. */
export async function readCursors(
  conversationId?: string,
): Promise<Map<string, string>> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string; cursor: string }>(
    `SELECT chat.id,
       COALESCE((SELECT value FROM sync_state WHERE key = 'cleared:' || chat.id),
         cursor.last_synced_created_at, '') AS cursor
     FROM (SELECT id, updated_at FROM conversations UNION ALL
       SELECT conversation_id, deleted_at FROM deleted_conversations
       WHERE conversation_id NOT IN (SELECT id FROM conversations)) AS chat
     LEFT JOIN conversation_sync_cursors AS cursor
       ON cursor.conversation_id = chat.id
     WHERE ? IS NULL OR chat.id = ?
     ORDER BY chat.updated_at DESC`,
    [conversationId ?? null, conversationId ?? null],
  );
  return new Map(rows.map((row) => [row.id, row.cursor]));
}

export type Withdrawal = { conversationId: string; clientMessageId: string };

/**
 * Messages deleted here before the server had confirmed them. It may have them
 * all the same, when its answer was lost.
 */
export async function listWithdrawals(): Promise<Withdrawal[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ key: string }>(
    `SELECT key FROM sync_state
     WHERE key > 'removed:' AND key < 'removed;' AND value = ''`,
  );
  return rows.map(({ key }) => {
    const [, conversationId = '', clientMessageId = ''] = key.split(':');
    return { conversationId, clientMessageId };
  });
}

/** `createdAt`: when the server had got it; null when it never did. */
export async function settleWithdrawal(
  { conversationId, clientMessageId }: Withdrawal,
  createdAt: string | null,
): Promise<void> {
  const db = await getDatabase();
  const key = `removed:${conversationId}:${clientMessageId}`;
  if (createdAt === null)
    await db.runAsync('DELETE FROM sync_state WHERE key = ?', [key]);
  else
    await db.runAsync('UPDATE sync_state SET value = ? WHERE key = ?', [
      createdAt,
      key,
    ]);
}
