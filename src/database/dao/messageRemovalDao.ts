import type { SqlRunner, SqlValue } from '../../platform/sqlite.types';
import { getDatabase } from '../client';
import { deleteImports, IMPORT_ID } from './importedMessagesDao';
import { withMessage } from './messageChangesDao';
import type { MessageRow } from './messageRows';

/** Not whole: others would wait for its file for ever. */
const NEVER_ARRIVED = `(m.id = m.client_message_id OR EXISTS (
  SELECT 1 FROM media_upload_queue AS upload
  WHERE upload.client_message_id = m.client_message_id))`;

/**
 * Deletes messages with all that belongs to them, the places in the queues
 * included, and remembers those that the server could bring back. Returns the
 * chats that had some.
 */
export async function removeMessages(
  tx: SqlRunner,
  condition: string,
  values: SqlValue[],
): Promise<string[]> {
  await tx.runAsync(
    `INSERT INTO sync_state (key, value)
     SELECT 'removed:' || m.conversation_id || ':' || m.client_message_id,
       CASE WHEN ${NEVER_ARRIVED} THEN '' ELSE m.created_at END
     FROM messages AS m
     LEFT JOIN conversation_sync_cursors AS cursor
       ON cursor.conversation_id = m.conversation_id
     WHERE ${condition} AND (${NEVER_ARRIVED}
       OR m.created_at > COALESCE(cursor.last_synced_created_at, ''))
     ON CONFLICT (key) DO NOTHING`,
    values,
  );
  // A moved chat stays when its card goes from this phone alone.
  await deleteImports(
    tx,
    `SELECT ${IMPORT_ID} FROM messages AS m WHERE ${condition}
       AND m.message_type = 'document' AND ${NEVER_ARRIVED}`,
    values,
  );
  const removed = await tx.getAllAsync<
    Pick<MessageRow, 'id' | 'client_message_id' | 'conversation_id'>
  >(
    `DELETE FROM messages AS m WHERE ${condition}
     RETURNING id, client_message_id, conversation_id`,
    values,
  );
  if (removed.length === 0) return [];
  const ids = JSON.stringify(removed.map((row) => row.id));
  const clientIds = JSON.stringify(removed.map((row) => row.client_message_id));
  for (const table of [
    'attachments',
    'local_message_state',
    'message_receipts',
    'message_reactions',
  ])
    await tx.runAsync(
      `DELETE FROM ${table}
       WHERE message_id IN (SELECT value FROM json_each(?))`,
      [ids],
    );
  for (const table of ['outbox', 'media_upload_queue'])
    await tx.runAsync(
      `DELETE FROM ${table}
       WHERE client_message_id IN (SELECT value FROM json_each(?))`,
      [clientIds],
    );
  return [...new Set(removed.map((row) => row.conversation_id))];
}

/** From this phone only. One that hasn't left never goes out afterwards. */
export const deleteMessageLocally = (messageId: string) =>
  withMessage(messageId, (tx, id) => removeMessages(tx, 'm.id = ?', [id]));

/** By the id that it has until the server confirms it: afterwards nothing happens. */
export async function deleteWaitingMessage(messageId: string): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync((tx) =>
    removeMessages(tx, 'm.id = ?', [messageId]),
  );
}

export async function clearMessagesOfChat(
  tx: SqlRunner,
  conversationId: string,
): Promise<void> {
  await removeMessages(tx, 'm.conversation_id = ?', [conversationId]);
  await deleteImports(
    tx,
    'SELECT import_id FROM history_imports WHERE conversation_id = ?',
    [conversationId],
  );
  for (const table of [
    'message_reactions',
    'security_notices',
    'cleared_messages',
  ])
    await tx.runAsync(`DELETE FROM ${table} WHERE conversation_id = ?`, [
      conversationId,
    ]);
}

export async function clearStoredMessages(
  conversationId: string,
): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync((tx) =>
    clearMessagesOfChat(tx, conversationId),
  );
}

/** Chats with a message whose time ended after the first and by the second time. */
export async function listChatsWithEnded(
  after: string,
  by: string,
): Promise<string[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string }>(
    `SELECT DISTINCT conversation_id AS id FROM messages
     WHERE expires_at > ? AND expires_at <= ?`,
    [after, by],
  );
  return rows.map(({ id }) => id);
}

export async function nextLifetimeEnd(after: string): Promise<string | null> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ next: string | null }>(
    'SELECT MIN(expires_at) AS next FROM messages WHERE expires_at > ?',
    [after],
  );
  return row?.next ?? null;
}

/** The server has deleted them as well. Returns the chats that had some. */
export async function purgeExpiredMessagesLocally(
  now: string,
): Promise<string[]> {
  const db = await getDatabase();
  return db.withTransactionAsync((tx) =>
    removeMessages(tx, 'm.expires_at <= ?', [now]),
  );
}
