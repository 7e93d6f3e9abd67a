import type { SqlRunner } from '../../platform/sqlite.types';
import { getDatabase } from '../client';
import { removeSyncState } from './syncStateDao';

/** A stretch of a chat in which the account has read everything, on any phone. */
export type ReadMark = {
  conversationId: string;
  readFrom: string;
  readThrough: string;
};

const MARKS_KEY = 'read_marks';

const marks = (json: string) => `WITH marks AS MATERIALIZED (
  SELECT value ->> 'conversationId' AS conversation_id,
    value ->> 'readFrom' AS read_from, value ->> 'readThrough' AS read_through
  FROM json_each(${json}))
  SELECT m.id, m.conversation_id, marks.read_through AS read_at`;

const IS_MARKED = `marks.conversation_id = m.conversation_id
  AND m.created_at BETWEEN marks.read_from AND marks.read_through`;

/** Others' messages without a read receipt of the account so far. */
const UNREAD = `m.sender_id <> ? AND NOT EXISTS (
  SELECT 1 FROM message_receipts AS own WHERE own.message_id = m.id
    AND own.user_id = ? AND own.read_at IS NOT NULL)`;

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
    `${marks(`(SELECT value FROM sync_state WHERE key = '${MARKS_KEY}')`)}
     FROM json_each(?) AS given
     CROSS JOIN messages AS m ON m.id = given.value
     CROSS JOIN marks ON ${IS_MARKED}
     WHERE ${UNREAD}`,
    [JSON.stringify(messageIds), userId, userId],
  );
  await noteRead(tx, rows, userId);
}

/**
 * Applies the marks to the messages that are here, and keeps them for those that
 * are still to come. Returns the chats in which something was unread until now.
 */
export async function storeReadMarks(
  readMarks: ReadMark[],
  userId: string,
): Promise<string[]> {
  if (readMarks.length === 0) return [];
  const db = await getDatabase();
  const json = JSON.stringify(readMarks);
  return db.withTransactionAsync(async (tx) => {
    await tx.runAsync('INSERT OR REPLACE INTO sync_state VALUES (?, ?)', [
      MARKS_KEY,
      json,
    ]);
    const rows = await tx.getAllAsync<ReadRow>(
      `${marks('?')}
       FROM marks JOIN messages AS m ON ${IS_MARKED}
       WHERE marks.conversation_id IN (
         SELECT conversation_id FROM unread_counts WHERE unread > 0
       ) AND ${UNREAD}`,
      [json, userId, userId],
    );
    await noteRead(tx, rows, userId);
    return [...new Set(rows.map((row) => row.conversation_id))];
  });
}

/** All messages that they are about are here. */
export const forgetReadMarks = () => removeSyncState(MARKS_KEY);
