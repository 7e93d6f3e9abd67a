import type { SqlRunner, SqlValue } from '../../platform/sqlite.types';
import { getDatabase } from '../client';
import type { Attachment, Message } from '../records';
import type { PagePlace } from './messagesDao';
import { personName } from './personName';

type Card = Pick<Message, 'conversationId' | 'clientMessageId'>;

/**
 * Messages of a moved chat belong to the card that brings them, by the id that it
 * has on all phones and keeps when it is sent. Anybody could copy the file's own, or
 * try until they have a group whose id begins like that of another chat.
 */
export const importIdOf = ({ conversationId, clientMessageId }: Card) =>
  conversationId + clientMessageId;

/** The same for the message m. */
export const IMPORT_ID = 'm.conversation_id || m.client_message_id';

export const IMPORTED_MESSAGE_PREFIX = 'wa:';

export type ImportedRow = {
  author: string | null;
  senderId: string | null;
  sentAt: string;
  body: string;
  mediaKind: string | null;
  fileName: string | null;
};

export type StoredImport = ImportedRow & {
  id: string;
  /**
   * Who moved it here, for one that is dated when the chat was there already: it
   * could be taken for something that was said in it. Null for all others.
   */
  broughtBy: string | null;
  broughtByName: string | null;
};

/** The card is here, and isn't deleted for everyone. */
const OF_CARD = `messages AS m WHERE m.conversation_id = ?
  AND m.client_message_id = ? AND m.deleted_at IS NULL`;

/** Of the message m, the card: its messages came, or were found to be none. */
export const IS_TAKEN_IN = `${IMPORT_ID} IN (SELECT import_id FROM history_imports)`;
/** It came whole, and wasn't deleted since: "done_at" is empty then. */
const isShown = (importId: string) => `EXISTS (
  SELECT 1 FROM history_imports AS done
  WHERE done.import_id = ${importId} AND done.done_at <> '')`;
export const IS_SHOWN = isShown('imported_messages.import_id');
/** Whether the card m has brought any; null while that isn't known. */
export const BROUGHT_HISTORY = `CASE WHEN ${IS_TAKEN_IN} THEN EXISTS (
  SELECT 1 FROM imported_messages
  WHERE import_id = ${IMPORT_ID} AND ${IS_SHOWN}) END`;

/** How many are here of a history that was stored only in part. */
export async function countStored(card: Card): Promise<number> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ stored: number }>(
    `SELECT COALESCE(MAX(seq) + 1, 0) AS stored FROM imported_messages
     WHERE import_id = ?`,
    [importIdOf(card)],
  );
  return row?.stored ?? 0;
}

const FIELDS = [
  'author',
  'sender_id',
  'sent_at',
  'body',
  'media_kind',
  'file_name',
];

/**
 * Nobody sees them before the history is done. False when none were stored: the card
 * has gone, or somebody else stores them.
 */
export async function storeImportedRows(
  card: Card,
  rows: ImportedRow[],
  firstSeq: number,
): Promise<boolean> {
  const db = await getDatabase();
  const values = rows.map((row) => [
    row.author,
    row.senderId,
    row.sentAt,
    row.body,
    row.mediaKind,
    row.fileName,
  ]);
  const { changes } = await db.runAsync(
    `WITH rows AS MATERIALIZED (SELECT key, value FROM json_each(?))
     INSERT INTO imported_messages (import_id, conversation_id, seq,
       ${FIELDS.join(', ')})
     SELECT ?, ?, ? + key,
       ${FIELDS.map((_, place) => `value ->> ${place}`).join(', ')}
     FROM rows WHERE EXISTS (SELECT 1 FROM ${OF_CARD})
     ON CONFLICT DO NOTHING`,
    [
      JSON.stringify(values),
      importIdOf(card),
      card.conversationId,
      firstSeq,
      card.conversationId,
      card.clientMessageId,
    ],
  );
  return changes > 0;
}

/** From now on its messages are seen. False when it was done, or its card has gone. */
export async function finishImport(
  card: Card,
  attachmentId: string,
): Promise<boolean> {
  const db = await getDatabase();
  const { changes } = await db.runAsync(
    `INSERT OR REPLACE INTO history_imports
     SELECT ?, ${IMPORT_ID}, m.conversation_id, ? FROM ${OF_CARD}
       AND NOT ${IS_TAKEN_IN}`,
    [
      attachmentId,
      new Date().toISOString(),
      card.conversationId,
      card.clientMessageId,
    ],
  );
  return changes > 0;
}

/** The file brings nothing, now or later. */
export async function markHistoryAttachmentDone({
  id,
  messageId,
  conversationId,
}: Attachment): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `INSERT OR REPLACE INTO history_imports
     SELECT ?, ${IMPORT_ID}, m.conversation_id, ? FROM messages AS m
     WHERE m.conversation_id = ? AND (m.id = ? OR m.client_message_id = ?)`,
    [id, new Date().toISOString(), conversationId, messageId, messageId],
  );
}

/** Tells whether moved chats have come to a chat, or gone from it. */
export async function readHistoriesOfChat(
  conversationId: string,
): Promise<string> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string }>(
    `SELECT import_id AS id FROM history_imports AS h
     WHERE conversation_id = ? AND done_at <> '' AND EXISTS (
       SELECT 1 FROM imported_messages WHERE import_id = h.import_id)
     ORDER BY id`,
    [conversationId],
  );
  return rows.map(({ id }) => id).join();
}

/** The user who moved the row here, if it is younger than its chat. */
const BROUGHT_BY = `(SELECT card.sender_id
  FROM conversations AS chat JOIN messages AS card
    ON card.conversation_id = chat.id AND card.client_message_id =
      substr(imported_messages.import_id, length(chat.id) + 1)
  WHERE chat.id = imported_messages.conversation_id
    AND imported_messages.sent_at > chat.created_at)`;

const ID = `'${IMPORTED_MESSAGE_PREFIX}' || import_id || ':' || seq`;
const COLUMNS = `${ID} AS id, author, sender_id AS senderId, sent_at AS sentAt,
  body, media_kind AS mediaKind, file_name AS fileName,
  ${BROUGHT_BY} AS broughtBy, ${personName(BROUGHT_BY)} AS broughtByName`;
/** Where a chat shows none, nothing is looked through that is coming or going. */
const OF_CHAT = `${IS_SHOWN} AND conversation_id = (
  SELECT conversation_id FROM history_imports
  WHERE conversation_id = ? AND done_at <> '' LIMIT 1)`;

/** Newest first. `before`: only those older than this place of the chat. */
export async function readImportedMessages(
  conversationId: string,
  { limit, before }: { limit: number; before: PagePlace | null },
): Promise<StoredImport[]> {
  const db = await getDatabase();
  return db.getAllAsync<StoredImport>(
    `SELECT ${COLUMNS} FROM imported_messages
     WHERE ${OF_CHAT} AND (sent_at, ${ID}) < (?, ?)
     ORDER BY sent_at DESC, ${ID} DESC LIMIT ?`,
    [
      conversationId,
      before?.createdAt ?? '~',
      before?.clientMessageId ?? '',
      limit,
    ],
  );
}

/** Those that follow a place of the chat, the oldest first. */
export async function readLaterImportedMessages(
  conversationId: string,
  { limit, after }: { limit: number; after: PagePlace },
): Promise<StoredImport[]> {
  const db = await getDatabase();
  return db.getAllAsync<StoredImport>(
    `SELECT ${COLUMNS} FROM imported_messages
     WHERE ${OF_CHAT} AND (sent_at, ${ID}) > (?, ?)
     ORDER BY sent_at, ${ID} LIMIT ?`,
    [conversationId, after.createdAt, after.clientMessageId, limit],
  );
}

/**
 * Nobody sees their messages from now on. To delete 100,000 at once would hold up
 * everybody else for seconds: `removeLeftImports` does that. `which`: their import
 * ids, as a query.
 */
export const deleteImports = (
  tx: SqlRunner,
  which: string,
  values: SqlValue[],
) =>
  tx.runAsync(
    `UPDATE history_imports SET done_at = '' WHERE import_id IN (${which})`,
    values,
  );

/** The card of the old message i is here, so the rest may still come. */
const IS_COMING = `EXISTS (SELECT 1 FROM messages AS m
  WHERE m.conversation_id = i.conversation_id AND m.deleted_at IS NULL
    AND m.client_message_id = substr(i.import_id, length(i.conversation_id) + 1))`;

/**
 * Removes some of the messages that nobody will see, the last first: what is left
 * of a history can be completed. False when there were none.
 */
export async function removeLeftImports(atMost: number): Promise<boolean> {
  const db = await getDatabase();
  const { changes } = await db.runAsync(
    `WITH RECURSIVE imports(id) AS (
       SELECT MIN(import_id) FROM imported_messages
       UNION ALL
       SELECT (SELECT MIN(import_id) FROM imported_messages WHERE import_id > id)
       FROM imports WHERE id IS NOT NULL)
     DELETE FROM imported_messages WHERE rowid IN (
       SELECT rowid FROM imported_messages AS i
       WHERE import_id = (
         SELECT id FROM imports WHERE NOT ${isShown('id')} AND NOT (
           SELECT ${IS_COMING} FROM imported_messages AS i
           WHERE import_id = id LIMIT 1) LIMIT 1)
       ORDER BY seq DESC LIMIT ?)`,
    [atMost],
  );
  return changes > 0;
}
