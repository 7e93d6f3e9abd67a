import type { SqlRunner } from '../../platform/sqlite.types';
import { getDatabase } from '../client';

/** What the account has read on any of its phones: all up to the message of this time. */
export type ReadMark = { conversationId: string; readThrough: string };

/** Unread here, and without a receipt of the account so far. */
const READ_ELSEWHERE = `JOIN conversation_members AS own
    ON own.conversation_id = m.conversation_id AND own.user_id = ?
  LEFT JOIN message_receipts AS receipt
    ON receipt.message_id = m.id AND receipt.user_id = own.user_id
  WHERE m.sender_id <> own.user_id AND m.created_at <= own.last_read_at
    AND receipt.read_at IS NULL`;

type ReadRow = { id: string; conversation_id: string; read_at: string };

/** Their senders know: they got the receipts from the phone that was read on. */
async function noteRead(
  tx: SqlRunner,
  rows: ReadRow[],
  userId: string,
): Promise<void> {
  if (rows.length === 0) return;
  const json = JSON.stringify(rows);
  await tx.runAsync(
    `INSERT INTO message_receipts (message_id, user_id, delivered_at, read_at)
     SELECT value ->> 'id', ?, value ->> 'read_at', value ->> 'read_at'
     FROM json_each(?) WHERE true
     ON CONFLICT (message_id, user_id) DO UPDATE SET read_at = excluded.read_at`,
    [userId, json],
  );
  await tx.runAsync(
    `INSERT INTO local_message_state (message_id, is_read, read_at, created_at)
     SELECT value ->> 'id', 1, value ->> 'read_at', value ->> 'read_at'
     FROM json_each(?) WHERE true
     ON CONFLICT (message_id) DO UPDATE SET is_read = 1,
       read_at = COALESCE(read_at, excluded.read_at)`,
    [json],
  );
}

/** For messages that have just been stored. */
export async function markReadElsewhere(
  tx: SqlRunner,
  messageIds: string[],
  userId: string,
): Promise<void> {
  const rows = await tx.getAllAsync<ReadRow>(
    `SELECT m.id, m.conversation_id, own.last_read_at AS read_at
     FROM json_each(?) AS given JOIN messages AS m ON m.id = given.value
     ${READ_ELSEWHERE}`,
    [JSON.stringify(messageIds), userId],
  );
  await noteRead(tx, rows, userId);
}

/**
 * Keeps the marks for messages that are still to come, and applies them to those
 * that are here. Returns the chats in which something was unread until now.
 */
export async function storeReadMarks(
  marks: ReadMark[],
  userId: string,
): Promise<string[]> {
  if (marks.length === 0) return [];
  const db = await getDatabase();
  return db.withTransactionAsync(async (tx) => {
    await tx.runAsync(
      `INSERT INTO conversation_members
         (conversation_id, user_id, role, joined_at, last_read_at)
       SELECT value ->> 'conversationId', ?, 'member', ?, value ->> 'readThrough'
       FROM json_each(?) WHERE true
       ON CONFLICT (conversation_id, user_id) DO UPDATE SET
         last_read_at = MAX(COALESCE(last_read_at, ''), excluded.last_read_at)`,
      [userId, new Date().toISOString(), JSON.stringify(marks)],
    );
    const rows = await tx.getAllAsync<ReadRow>(
      `SELECT m.id, m.conversation_id, own.last_read_at AS read_at
       FROM unread_counts AS u JOIN messages AS m
         ON m.conversation_id = u.conversation_id AND m.sender_id = u.sender_id
       ${READ_ELSEWHERE} AND u.unread > 0 AND u.conversation_id IN
         (SELECT value ->> 'conversationId' FROM json_each(?))`,
      [userId, JSON.stringify(marks)],
    );
    await noteRead(tx, rows, userId);
    return [...new Set(rows.map((row) => row.conversation_id))];
  });
}
