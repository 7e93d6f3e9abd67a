import type { SqlRunner, SqlValue } from '../../platform/sqlite.types';
import { getDatabase } from '../client';
import type { Message, MessageType, SyncStatus } from '../records';

/** As the table holds it: in an encrypted chat the content is still sealed. */
export type StoredMessage = Omit<Message, 'content'> & {
  storedContent: string | null;
};

type MessageRow = {
  id: string;
  client_message_id: string;
  conversation_id: string;
  sender_id: string;
  message_type: MessageType;
  content: string | null;
  encryption_version: number;
  key_epoch: number;
  reply_to_message_id: string | null;
  edited_at: string | null;
  deleted_at: string | null;
  expires_at: string | null;
  created_at: string;
  sync_status: SyncStatus;
  pinned_at: string | null;
  starred: number;
};

const COLUMNS = `m.id, m.client_message_id, m.conversation_id, m.sender_id,
  m.message_type, m.content, m.encryption_version, m.key_epoch,
  m.reply_to_message_id, m.edited_at, m.deleted_at, m.expires_at, m.created_at,
  m.sync_status, m.pinned_at, m.starred`;

const rowToMessage = (row: MessageRow): StoredMessage => ({
  id: row.id,
  clientMessageId: row.client_message_id,
  conversationId: row.conversation_id,
  senderId: row.sender_id,
  messageType: row.message_type,
  storedContent: row.content,
  encryptionVersion: row.encryption_version,
  keyEpoch: row.key_epoch,
  replyToMessageId: row.reply_to_message_id,
  editedAt: row.edited_at,
  deletedAt: row.deleted_at,
  expiresAt: row.expires_at,
  createdAt: row.created_at,
  syncStatus: row.sync_status,
  pinnedAt: row.pinned_at,
  starred: row.starred === 1,
});

const NOT_EXPIRED = '(m.expires_at IS NULL OR m.expires_at > ?)';
/** Server times are unique within a chat; the ids order what the phone wrote. */
const NEWEST_FIRST = 'm.created_at DESC, m.client_message_id DESC';

/** Where a page ends: the next one begins with what is older than this. */
export type PagePlace = {
  createdAt: string;
  clientMessageId: string;
  /** The server doesn't have it yet, so it stands behind all that it has. */
  waiting: boolean;
};

/** Newest first; what still waits to be sent stands before everything else. */
export async function readMessagePage(
  conversationId: string,
  {
    limit,
    before,
    now,
  }: { limit: number; before: PagePlace | null; now: string },
): Promise<StoredMessage[]> {
  const db = await getDatabase();
  const part = (condition: string) =>
    `SELECT * FROM (
       SELECT ${COLUMNS} FROM messages AS m
       WHERE m.conversation_id = ? AND ${condition} AND ${NOT_EXPIRED}
         AND (m.created_at, m.client_message_id) < (?, ?)
       ORDER BY ${NEWEST_FIRST} LIMIT ?)`;
  const values = (place: PagePlace | null): SqlValue[] => [
    conversationId,
    now,
    place?.createdAt ?? '~',
    place?.clientMessageId ?? '',
    limit,
  ];
  const sent = part('m.id <> m.client_message_id');
  const rows =
    before && !before.waiting
      ? await db.getAllAsync<MessageRow>(sent, values(before))
      : await db.getAllAsync<MessageRow>(
          `${part('m.id = m.client_message_id')} UNION ALL ${sent}`,
          [...values(before), ...values(null)],
        );
  return rows.slice(0, limit).map(rowToMessage);
}

/** The message that stands this many places after another one. */
export async function readLaterMessage(
  conversationId: string,
  { after, places, now }: { after: PagePlace; places: number; now: string },
): Promise<StoredMessage | null> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<MessageRow>(
    `SELECT ${COLUMNS} FROM messages AS m
     WHERE m.conversation_id = ? AND m.id <> m.client_message_id
       AND ${NOT_EXPIRED} AND (m.created_at, m.client_message_id) > (?, ?)
     ORDER BY m.created_at, m.client_message_id LIMIT 1 OFFSET ?`,
    [conversationId, now, after.createdAt, after.clientMessageId, places - 1],
  );
  return row && rowToMessage(row);
}

export async function readMessages(
  ids: string[],
  now: string,
): Promise<StoredMessage[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<MessageRow>(
    `SELECT ${COLUMNS} FROM json_each(?) AS wanted
     JOIN messages AS m ON m.id = wanted.value WHERE ${NOT_EXPIRED}`,
    [JSON.stringify(ids), now],
  );
  return rows.map(rowToMessage);
}

export async function readMessageByClientId(
  conversationId: string,
  clientMessageId: string,
): Promise<StoredMessage | null> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<MessageRow>(
    `SELECT ${COLUMNS} FROM messages AS m
     WHERE m.conversation_id = ? AND m.client_message_id = ?`,
    [conversationId, clientMessageId],
  );
  return row && rowToMessage(row);
}

export async function readPinnedMessage(
  conversationId: string,
  now: string,
): Promise<StoredMessage | null> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<MessageRow>(
    `SELECT ${COLUMNS} FROM messages AS m
     WHERE m.conversation_id = ? AND m.pinned_at IS NOT NULL
       AND m.deleted_at IS NULL AND ${NOT_EXPIRED}
     ORDER BY m.pinned_at DESC LIMIT 1`,
    [conversationId, now],
  );
  return row && rowToMessage(row);
}

/** The newest messages of a chat that have something to search in. */
export async function readMessagesWithContent(
  conversationId: string,
  {
    limit,
    now,
    onlyTexts = false,
  }: { limit: number; now: string; onlyTexts?: boolean },
): Promise<StoredMessage[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<MessageRow>(
    `SELECT ${COLUMNS} FROM messages AS m
     WHERE m.conversation_id = ? AND m.deleted_at IS NULL
       AND m.content IS NOT NULL AND ${NOT_EXPIRED}
       ${onlyTexts ? `AND m.message_type = 'text'` : ''}
     ORDER BY ${NEWEST_FIRST} LIMIT ?`,
    [conversationId, now, limit],
  );
  return rows.map(rowToMessage);
}

const SAVED_NAME = (contact: string) =>
  `NULLIF(TRIM(${contact}.contact_name), '')`;
const CHAT_TITLE = `CASE c.kind WHEN 'group' THEN COALESCE(c.title, 'Group')
  ELSE COALESCE(${SAVED_NAME('peer_contact')}, peer.display_name, c.title, 'Chat')
  END`;
const CHAT_NAMES = `LEFT JOIN conversations AS c ON c.id = m.conversation_id
  LEFT JOIN phone_contacts AS peer_contact ON peer_contact.user_id = c.peer_user_id
  LEFT JOIN profiles AS peer ON peer.id = c.peer_user_id`;

type TitledRow = MessageRow & { conversation_title: string };
export type TitledMessage = {
  message: StoredMessage;
  conversationTitle: string;
};

/** The newest texts of all chats but those left out. */
export async function readNewestTexts({
  limit,
  excludeConversationIds,
  now,
}: {
  limit: number;
  excludeConversationIds: string[];
  now: string;
}): Promise<TitledMessage[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<TitledRow>(
    `SELECT ${COLUMNS}, ${CHAT_TITLE} AS conversation_title
     FROM messages AS m ${CHAT_NAMES}
     WHERE m.message_type = 'text' AND m.deleted_at IS NULL
       AND m.content IS NOT NULL AND ${NOT_EXPIRED}
       AND m.conversation_id NOT IN (SELECT value FROM json_each(?))
     ORDER BY m.created_at DESC LIMIT ?`,
    [now, JSON.stringify(excludeConversationIds), limit],
  );
  return rows.map((row) => ({
    message: rowToMessage(row),
    conversationTitle: row.conversation_title,
  }));
}

export async function readStarredMessages(
  now: string,
): Promise<(TitledMessage & { senderName: string })[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<TitledRow & { sender_name: string }>(
    `SELECT ${COLUMNS}, ${CHAT_TITLE} AS conversation_title,
       COALESCE(${SAVED_NAME('sender_contact')}, sender.display_name,
         'Unknown sender') AS sender_name
     FROM messages AS m ${CHAT_NAMES}
     LEFT JOIN phone_contacts AS sender_contact ON sender_contact.user_id = m.sender_id
     LEFT JOIN profiles AS sender ON sender.id = m.sender_id
     WHERE m.starred = 1 AND m.deleted_at IS NULL AND ${NOT_EXPIRED}
     ORDER BY m.created_at DESC`,
    [now],
  );
  return rows.map((row) => ({
    message: rowToMessage(row),
    conversationTitle: row.conversation_title,
    senderName: row.sender_name,
  }));
}

/**
 * Works on one message. A screen may still know it by the id that it had before
 * it was sent; to look for that one takes longer, and is seldom needed.
 */
async function withMessage(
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
  withMessage(messageId, (tx, id) =>
    tx.runAsync(
      `UPDATE messages SET content = NULL, deleted_at = COALESCE(deleted_at, ?)
       WHERE id = ?`,
      [new Date().toISOString(), id],
    ),
  );

/**
 * Deletes messages with all that belongs to them, the places in the queues
 * included, and remembers those that the server could bring back.
 */
export async function removeMessages(
  tx: SqlRunner,
  condition: string,
  values: SqlValue[],
): Promise<number> {
  await tx.runAsync(
    `INSERT INTO sync_state (key, value)
     SELECT 'removed:' || m.conversation_id || ':' || m.client_message_id,
       CASE m.id WHEN m.client_message_id THEN '' ELSE m.created_at END
     FROM messages AS m
     LEFT JOIN conversation_sync_cursors AS cursor
       ON cursor.conversation_id = m.conversation_id
     WHERE ${condition} AND (m.id = m.client_message_id
       OR m.created_at > COALESCE(cursor.last_synced_created_at, ''))
     ON CONFLICT (key) DO NOTHING`,
    values,
  );
  const removed = await tx.getAllAsync<
    Pick<MessageRow, 'id' | 'client_message_id'>
  >(
    `DELETE FROM messages AS m WHERE ${condition}
     RETURNING id, client_message_id`,
    values,
  );
  if (removed.length === 0) return 0;
  const ids = JSON.stringify(removed.map((row) => row.id));
  const clientIds = JSON.stringify(removed.map((row) => row.client_message_id));
  for (const table of [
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
  return removed.length;
}

/** From this phone only. One that hasn't left never goes out afterwards. */
export const deleteMessageLocally = (messageId: string) =>
  withMessage(messageId, (tx, id) => removeMessages(tx, 'm.id = ?', [id]));

export async function clearMessagesOfChat(
  tx: SqlRunner,
  conversationId: string,
): Promise<void> {
  await removeMessages(tx, 'm.conversation_id = ?', [conversationId]);
  for (const table of ['message_reactions', 'security_notices'])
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

/** The server has deleted them as well, so nothing has to be remembered. */
export async function purgeExpiredMessagesLocally(
  now: string,
): Promise<number> {
  const db = await getDatabase();
  return db.withTransactionAsync(async (tx) => {
    await tx.runAsync(
      `DELETE FROM attachments WHERE message_id IN (
         SELECT id FROM messages WHERE expires_at <= ? UNION ALL
         SELECT client_message_id FROM messages WHERE expires_at <= ?)`,
      [now, now],
    );
    return removeMessages(tx, 'm.expires_at <= ?', [now]);
  });
}
