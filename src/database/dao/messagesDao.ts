import type { SqlValue } from '../../platform/sqlite.types';
import { getDatabase } from '../client';
import {
  MESSAGE_COLUMNS,
  type MessageRow,
  NOT_EXPIRED,
  rowToMessage,
  type StoredMessage,
} from './messageRows';

/** Where a page ends: the next one begins with what is older than this. */
export type PagePlace = {
  createdAt: string;
  clientMessageId: string;
  /** The server doesn't have it yet, so it stands behind all that it has. */
  waiting: boolean;
};

/** The messages of a chat or of one topic, by an index that has them in order. */
const messagesOf = (conversationId: string, topic: string | null) =>
  topic === null
    ? {
        source: 'messages AS m WHERE m.conversation_id = ?',
        keys: [conversationId],
        place: ['m.created_at', 'm.client_message_id'],
      }
    : {
        source: `message_topics AS t CROSS JOIN messages AS m
          ON m.conversation_id = t.conversation_id
            AND m.client_message_id = t.client_message_id
          WHERE t.conversation_id = ? AND t.topic_key = ?`,
        keys: [conversationId, topic],
        place: ['t.created_at', 't.client_message_id'],
      };

/** Newest first; what still waits to be sent stands before everything else. */
export async function readMessagePage(
  conversationId: string,
  {
    limit,
    before,
    topic = null,
    now,
  }: {
    limit: number;
    before: PagePlace | null;
    topic?: string | null;
    now: string;
  },
): Promise<StoredMessage[]> {
  const db = await getDatabase();
  const { source, keys, place } = messagesOf(conversationId, topic);
  const part = (condition: string) =>
    `SELECT * FROM (
       SELECT ${MESSAGE_COLUMNS} FROM ${source}
         AND ${condition} AND ${NOT_EXPIRED} AND (${place.join()}) < (?, ?)
       ORDER BY ${place.join(' DESC, ')} DESC LIMIT ?)`;
  const values = (end: PagePlace | null): SqlValue[] => [
    ...keys,
    now,
    end?.createdAt ?? '~',
    end?.clientMessageId ?? '',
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

/** Those that follow a place of the chat, the oldest first. */
export async function readLaterMessages(
  conversationId: string,
  {
    after,
    limit,
    topic = null,
    now,
  }: { after: PagePlace; limit: number; topic: string | null; now: string },
): Promise<StoredMessage[]> {
  const db = await getDatabase();
  const { source, keys, place } = messagesOf(conversationId, topic);
  const rows = await db.getAllAsync<MessageRow>(
    `SELECT ${MESSAGE_COLUMNS} FROM ${source} AND m.id <> m.client_message_id
       AND ${NOT_EXPIRED} AND (${place.join()}) > (?, ?)
     ORDER BY ${place.join()} LIMIT ?`,
    [...keys, now, after.createdAt, after.clientMessageId, limit],
  );
  return rows.map(rowToMessage);
}

export async function readMessages(
  ids: string[],
  now: string,
): Promise<StoredMessage[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<MessageRow>(
    `SELECT ${MESSAGE_COLUMNS} FROM json_each(?) AS wanted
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
    `SELECT ${MESSAGE_COLUMNS} FROM messages AS m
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
    `SELECT ${MESSAGE_COLUMNS} FROM messages AS m
     WHERE m.conversation_id = ? AND m.pinned_at IS NOT NULL
       AND m.deleted_at IS NULL AND ${NOT_EXPIRED}
     ORDER BY m.pinned_at DESC LIMIT 1`,
    [conversationId, now],
  );
  return row && rowToMessage(row);
}

/**
 * When slow mode lets this person write in the chat again, as far as this phone
 * knows; null where it is off.
 */
export async function readSlowModeEnd({
  conversationId,
  senderId,
}: Pick<StoredMessage, 'conversationId' | 'senderId'>): Promise<Date | null> {
  const db = await getDatabase();
  const last = await db.getFirstAsync<{ createdAt: string; seconds: number }>(
    `SELECT m.created_at AS createdAt, c.slow_mode_seconds AS seconds
     FROM messages AS m JOIN conversations AS c ON c.id = m.conversation_id
     WHERE m.conversation_id = ? AND m.sender_id = ?
       AND m.id <> m.client_message_id AND c.slow_mode_seconds > 0
     ORDER BY m.created_at DESC LIMIT 1`,
    [conversationId, senderId],
  );
  return last && new Date(Date.parse(last.createdAt) + last.seconds * 1_000);
}

export async function hasMessages(): Promise<boolean> {
  const db = await getDatabase();
  return (await db.getFirstAsync('SELECT 1 FROM messages LIMIT 1')) !== null;
}
