import type { SqlRunner } from '../../platform/sqlite.types';
import { getDatabase } from '../client';
import type { MessageType } from '../records';
import { REFUSED, type StoredMessage, UPLOAD_REFUSED } from './messageRows';
import { type OutgoingFile, queueFile } from './uploadQueueDao';

/** No wait is longer. One that seems to be means that the clock was set back. */
const LONGEST_WAIT_MS = 60_000;
const ROWS_A_DRAIN = 20;

export type OutboxPayload = {
  conversationId: string;
  content: string | null;
  messageType: MessageType;
  encryptionVersion: number;
  keyEpoch: number;
  /** The content is still readable, in a chat that is or may be encrypted. */
  awaitingKey?: boolean;
  replyToMessageId?: string | null;
};

export type QueuedMessage = {
  clientMessageId: string;
  conversationId: string;
  /** Who wrote it. */
  senderId: string;
  /** Null when it can't be read. */
  payload: OutboxPayload | null;
  attempts: number;
};

type OutboxRow = {
  client_message_id: string;
  conversation_id: string;
  sender_id: string;
  payload: string;
  attempt_count: number;
};

function readPayload(text: string): OutboxPayload | null {
  try {
    const payload: unknown = JSON.parse(text);
    const isPayload =
      typeof payload === 'object' &&
      payload !== null &&
      'conversationId' in payload;
    return isPayload ? (payload as OutboxPayload) : null;
  } catch {
    return null;
  }
}

/** The status that other people's receipts give a message of this account. */
export const STATUS_FROM_RECEIPTS = (messageId: string) =>
  `(SELECT CASE WHEN MAX(read_at) IS NOT NULL THEN 'read'
      WHEN MAX(delivered_at) IS NOT NULL THEN 'delivered' ELSE 'sent' END
    FROM message_receipts WHERE message_id = ${messageId})`;

const waits = (row: string) =>
  `(${row}.next_attempt_at > ? AND ${row}.next_attempt_at <= ?)`;

const afterwards = (time: string) =>
  new Date(Date.parse(time) + 1).toISOString();

/**
 * The message, its file and their places in the queues, or nothing of it. What is written in a chat
 * keeps its order even when the phone's clock is set back in between; the
 * result is the time that the message got. The draft that it was until now goes,
 * unless newer words have taken its place.
 */
export async function storeOutgoingMessage(
  message: StoredMessage,
  payload: OutboxPayload,
  { draft = '', file }: { draft?: string; file?: OutgoingFile } = {},
): Promise<string> {
  const db = await getDatabase();
  return db.withTransactionAsync(async (tx) => {
    const last = await tx.getFirstAsync<{ created_at: string }>(
      `SELECT created_at FROM messages
       WHERE conversation_id = ? AND id = client_message_id
       ORDER BY created_at DESC LIMIT 1`,
      [message.conversationId],
    );
    const createdAt =
      last && last.created_at >= message.createdAt
        ? afterwards(last.created_at)
        : message.createdAt;
    const { changes } = await tx.runAsync(
      `INSERT INTO messages (id, client_message_id, conversation_id, sender_id,
         message_type, content, encryption_version, key_epoch,
         reply_to_message_id, created_at, sync_status)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?,
         -- It may have left since the person chose to answer it.
         COALESCE((SELECT id FROM messages
           WHERE conversation_id = ? AND client_message_id = ?), ?),
         ?, 'sending')
       ON CONFLICT (conversation_id, client_message_id) DO NOTHING`,
      [
        message.clientMessageId,
        message.clientMessageId,
        message.conversationId,
        message.senderId,
        message.messageType,
        message.storedContent,
        message.encryptionVersion,
        message.keyEpoch,
        message.conversationId,
        message.replyToMessageId,
        message.replyToMessageId,
        createdAt,
      ],
    );
    if (changes > 0 && file) await queueFile(tx, message, file);
    if (changes > 0)
      await tx.runAsync(
        `INSERT INTO outbox (client_message_id, conversation_id, payload,
           next_attempt_at, created_at) VALUES (?, ?, ?, ?, ?)`,
        [
          message.clientMessageId,
          message.conversationId,
          JSON.stringify(payload),
          new Date().toISOString(),
          createdAt,
        ],
      );
    if (draft !== '')
      await tx.runAsync(
        'DELETE FROM drafts WHERE conversation_id = ? AND content = ?',
        [message.conversationId, draft],
      );
    return createdAt;
  });
}

/**
 * What is due, oldest first. A message that waits holds back the later ones of
 * its chat; one that was refused doesn't.
 */
export async function listDueMessages(): Promise<QueuedMessage[]> {
  const db = await getDatabase();
  const now = new Date().toISOString();
  const soon = new Date(Date.now() + LONGEST_WAIT_MS).toISOString();
  const rows = await db.getAllAsync<OutboxRow>(
    `SELECT o.client_message_id, o.conversation_id, m.sender_id, o.payload,
       o.attempt_count
     FROM outbox AS o JOIN messages AS m
       ON m.conversation_id = o.conversation_id
         AND m.client_message_id = o.client_message_id
     WHERE o.attempt_count < ? AND NOT ${waits('o')}
       AND NOT EXISTS (
         SELECT 1 FROM outbox AS earlier
         WHERE earlier.conversation_id = o.conversation_id
           AND earlier.created_at < o.created_at AND earlier.attempt_count < ?
           AND ${waits('earlier')})
     ORDER BY o.created_at LIMIT ?`,
    [REFUSED, now, soon, REFUSED, now, soon, ROWS_A_DRAIN],
  );
  return rows.map((row) => ({
    clientMessageId: row.client_message_id,
    conversationId: row.conversation_id,
    senderId: row.sender_id,
    payload: readPayload(row.payload),
    attempts: row.attempt_count,
  }));
}

/** Whether anything is still to be sent: messages, their files, receipts, deletions. */
export async function isAnythingQueued(): Promise<boolean> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ isQueued: number }>(
    `SELECT EXISTS (SELECT 1 FROM outbox WHERE attempt_count < ?)
       OR EXISTS (SELECT 1 FROM media_upload_queue WHERE attempt_count < ?)
       OR EXISTS (SELECT 1 FROM receipt_queue)
       OR EXISTS (SELECT 1 FROM sync_state
         WHERE key > 'removed:' AND key < 'removed;' AND value = '') AS isQueued`,
    [REFUSED, UPLOAD_REFUSED],
  );
  return row?.isQueued === 1;
}

/** Keeps the sealed form in both places, or the readable one in both. */
export async function storeSealedPayload(
  { clientMessageId, conversationId }: QueuedMessage,
  payload: OutboxPayload,
): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync(async (tx) => {
    await tx.runAsync(
      `UPDATE messages SET content = ?, encryption_version = ?, key_epoch = ?
       WHERE conversation_id = ? AND client_message_id = ?`,
      [
        payload.content,
        payload.encryptionVersion,
        payload.keyEpoch,
        conversationId,
        clientMessageId,
      ],
    );
    await tx.runAsync(
      'UPDATE outbox SET payload = ? WHERE client_message_id = ?',
      [JSON.stringify(payload), clientMessageId],
    );
  });
}

type MessageName = Pick<QueuedMessage, 'conversationId' | 'clientMessageId'>;

export type ServerCopy = {
  id: string;
  createdAt: string;
  expiresAt: string | null;
};

/**
 * The server has it: from here on its id and times hold. False when it was
 * deleted on this phone meanwhile.
 */
export async function markMessageSynced(
  { conversationId, clientMessageId }: MessageName,
  { id, createdAt, expiresAt }: ServerCopy,
): Promise<boolean> {
  const db = await getDatabase();
  return db.withTransactionAsync(async (tx) => {
    // Receipts and the server's own announcement may have come first.
    const { changes } = await tx.runAsync(
      `UPDATE messages SET id = ?, created_at = ?, expires_at = ?,
         sync_status = CASE id WHEN ? THEN sync_status
           ELSE ${STATUS_FROM_RECEIPTS('?')} END
       WHERE conversation_id = ? AND client_message_id = ?`,
      [id, createdAt, expiresAt, id, id, conversationId, clientMessageId],
    );
    // Answers to it that wait behind it know it by its former id.
    await tx.runAsync(
      `UPDATE messages SET reply_to_message_id = ?
       WHERE conversation_id = ? AND id = client_message_id
         AND reply_to_message_id = ?`,
      [id, conversationId, clientMessageId],
    );
    await tx.runAsync('DELETE FROM outbox WHERE client_message_id = ?', [
      clientMessageId,
    ]);
    return changes > 0;
  });
}

export async function removeQueuedMessage(
  clientMessageId: string,
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync('DELETE FROM outbox WHERE client_message_id = ?', [
    clientMessageId,
  ]);
}

/**
 * Refused for good: it stays where it is until the user tries again. The first
 * reason stays as well.
 */
export async function markMessageFailed(
  clientMessageId: string,
  error: string,
): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync(async (tx) => {
    await tx.runAsync(
      `UPDATE messages SET sync_status = 'failed' WHERE id = ?`,
      [clientMessageId],
    );
    await tx.runAsync(
      `UPDATE outbox SET last_error = ?, attempt_count = ?
       WHERE client_message_id = ? AND attempt_count < ?`,
      [error, REFUSED, clientMessageId, REFUSED],
    );
  });
}

/** It stays queued, however often it has failed, unless it was refused meanwhile. */
export async function postponeMessage(
  clientMessageId: string,
  {
    attempts,
    nextAttemptAt,
    error,
  }: { attempts: number; nextAttemptAt: Date; error: string },
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `UPDATE outbox SET attempt_count = ?, next_attempt_at = ?, last_error = ?
     WHERE client_message_id = ? AND attempt_count < ?`,
    [
      Math.min(attempts, REFUSED - 1),
      nextAttemptAt.toISOString(),
      error,
      clientMessageId,
      REFUSED,
    ],
  );
}

/**
 * All that is queued for groups, this message first of all: they go on in their order.
 * What waits longer for another reason still does.
 */
export async function holdGroupsBack(
  { clientMessageId }: Pick<QueuedMessage, 'clientMessageId'>,
  forMs: number,
): Promise<void> {
  const now = Date.now();
  const until = new Date(now + Math.min(forMs, LONGEST_WAIT_MS)).toISOString();
  const soon = new Date(now + LONGEST_WAIT_MS).toISOString();
  const db = await getDatabase();
  await db.runAsync(
    `UPDATE outbox SET next_attempt_at = ?
     WHERE attempt_count < ? AND NOT ${waits('outbox')}
       AND (client_message_id = ? OR conversation_id IN (
         SELECT id FROM conversations WHERE kind = 'group'))`,
    [until, REFUSED, until, soon, clientMessageId],
  );
}

/** There is a way again, so nothing sits out the rest of its wait. */
export async function makeWaitingMessagesDue(): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    'UPDATE outbox SET next_attempt_at = ? WHERE attempt_count < ?',
    [new Date().toISOString(), REFUSED],
  );
}

/** False when neither queue holds it. */
export async function retryFailedMessage(
  clientMessageId: string,
): Promise<boolean> {
  const db = await getDatabase();
  return db.withTransactionAsync(async (tx) => {
    let queued = 0;
    for (const table of ['outbox', 'media_upload_queue']) {
      const { changes } = await tx.runAsync(
        `UPDATE ${table}
         SET attempt_count = 0, next_attempt_at = ?, last_error = NULL
         WHERE client_message_id = ?`,
        [new Date().toISOString(), clientMessageId],
      );
      queued += changes;
    }
    if (queued === 0) return false;
    // Where only the file is missing, the server has the message already: an
    // upload would wait for ever for one that is "sending".
    await tx.runAsync(
      `UPDATE messages SET sync_status =
         CASE id WHEN client_message_id THEN 'sending' ELSE 'sent' END
       WHERE client_message_id = ? AND conversation_id IN (
         SELECT conversation_id FROM outbox WHERE client_message_id = ?
         UNION
         SELECT conversation_id FROM media_upload_queue
         WHERE client_message_id = ?)`,
      [clientMessageId, clientMessageId, clientMessageId],
    );
    return true;
  });
}

const IN_CHATS = 'conversation_id IN (SELECT value FROM json_each(?))';

/**
 * Nothing that waits for these chats can arrive, neither texts nor files. What was
 * refused before keeps its reason. Returns the chats in which something waited.
 */
export async function refuseAll(
  tx: SqlRunner,
  conversationIds: string[],
  reason: string,
): Promise<string[]> {
  const chats = JSON.stringify(conversationIds);
  const waited = new Set<string>();
  await tx.runAsync(
    `UPDATE messages SET sync_status = 'failed'
     WHERE id = client_message_id AND ${IN_CHATS}`,
    [chats],
  );
  for (const [table, refused] of [
    ['outbox', REFUSED],
    ['media_upload_queue', UPLOAD_REFUSED],
  ] as const) {
    const rows = await tx.getAllAsync<{ id: string }>(
      `UPDATE ${table} SET attempt_count = ?, last_error = ?
       WHERE attempt_count < ? AND ${IN_CHATS} RETURNING conversation_id AS id`,
      [refused, reason, refused, chats],
    );
    for (const { id } of rows) waited.add(id);
  }
  return [...waited];
}

/** What was refused in these chats for this reason could arrive by now. */
export async function forgetReason(
  tx: SqlRunner,
  conversationIds: string[],
  reason: string,
): Promise<void> {
  for (const table of ['outbox', 'media_upload_queue'])
    await tx.runAsync(
      `UPDATE ${table} SET last_error = NULL WHERE last_error = ? AND ${IN_CHATS}`,
      [reason, JSON.stringify(conversationIds)],
    );
}
