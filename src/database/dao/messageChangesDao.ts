import type { SqlRunner } from '../../platform/sqlite.types';
import { getDatabase } from '../client';
import { deleteImports, IMPORT_ID } from './importedMessagesDao';

/**
 * Works on one message. A screen may still know it by the id that it had before
 * it was sent; to look for that one takes longer, and is seldom needed.
 */
export async function withMessage(
  messageId: string,
  job: (tx: SqlRunner, id: string) => Promise<unknown>,
): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync(async (tx) => {
    const found =
      (await tx.getFirstAsync<{ id: string }>(
        'SELECT id FROM messages WHERE id = ?',
        [messageId],
      )) ??
      (await tx.getFirstAsync<{ id: string }>(
        'SELECT id FROM messages WHERE client_message_id = ?',
        [messageId],
      ));
    if (found) await job(tx, found.id);
  });
}

/** A chat has one pinned message at most. Null unpins. */
export const setMessagePinned = (
  conversationId: string,
  messageId: string,
  pinnedAt: string | null,
) =>
  withMessage(messageId, (tx, id) =>
    tx.runAsync(
      `UPDATE messages SET pinned_at = CASE id WHEN ? THEN ? END
       WHERE conversation_id = ? AND (id = ? OR pinned_at IS NOT NULL)`,
      [id, pinnedAt, conversationId, id],
    ),
  );

export const setMessageStarred = (messageId: string, starred: boolean) =>
  withMessage(messageId, (tx, id) =>
    tx.runAsync('UPDATE messages SET starred = ? WHERE id = ?', [starred, id]),
  );

/**
 * After the server has taken the edit. `editedAt` is the server's time for it:
 * by that time later answers are judged newer or older.
 */
export const markMessageEdited = (
  messageId: string,
  storedContent: string,
  editedAt: string,
) =>
  withMessage(messageId, (tx, id) =>
    tx.runAsync(
      `UPDATE messages SET content = ?, edited_at = ?
       WHERE id = ? AND deleted_at IS NULL`,
      [storedContent, editedAt, id],
    ),
  );

/** After the server has deleted it. */
export const markMessageDeletedForEveryone = (messageId: string) =>
  withMessage(messageId, async (tx, id) => {
    await tx.runAsync(
      `UPDATE messages SET content = NULL, deleted_at = COALESCE(deleted_at, ?)
       WHERE id = ?`,
      [new Date().toISOString(), id],
    );
    await deleteImports(
      tx,
      `SELECT ${IMPORT_ID} FROM messages AS m WHERE m.id = ?`,
      [id],
    );
  });

export type WriterInChat = { conversationId: string; userId: string };

/**
 * As the server does when an account ends: what it wrote in its own name stays.
 * Returns the chats that had some.
 */
export async function deleteWordsOf(
  writers: WriterInChat[],
): Promise<string[]> {
  const db = await getDatabase();
  return db.withTransactionAsync(async (tx) => {
    const deleted = await tx.getAllAsync<{ id: string; chat: string }>(
      `UPDATE messages SET content = NULL, deleted_at = ?
       WHERE (conversation_id, sender_id) IN (
         SELECT value ->> 'conversationId', value ->> 'userId' FROM json_each(?))
         AND message_type <> 'system' AND deleted_at IS NULL
       RETURNING id, conversation_id AS chat`,
      [new Date().toISOString(), JSON.stringify(writers)],
    );
    await deleteImports(
      tx,
      `SELECT ${IMPORT_ID} FROM messages AS m
       WHERE m.id IN (SELECT value FROM json_each(?))`,
      [JSON.stringify(deleted.map(({ id }) => id))],
    );
    return [...new Set(deleted.map(({ chat }) => chat))];
  });
}
