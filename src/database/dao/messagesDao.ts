import type { SqlValue } from '../../platform/sqlite.types';
import { getDatabase } from '../client';
import {
  MESSAGE_COLUMNS,
  type MessageRow,
  NEWEST_FIRST,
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

/** Only messages of this topic; all of them for null. */
const ofTopic = (conversationId: string, topic: string | null) =>
  topic === null
    ? { condition: 'true', keys: [] }
    : {
        condition: `m.client_message_id IN (
          SELECT client_message_id FROM message_topics
          WHERE conversation_id = ? AND topic_key = ?)`,
        keys: [conversationId, topic],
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
  const inTopic = ofTopic(conversationId, topic);
  const part = (condition: string) =>
    `SELECT * FROM (
       SELECT ${MESSAGE_COLUMNS} FROM messages AS m
       WHERE m.conversation_id = ? AND ${condition} AND ${NOT_EXPIRED}
         AND ${inTopic.condition}
         AND (m.created_at, m.client_message_id) < (?, ?)
       ORDER BY ${NEWEST_FIRST} LIMIT ?)`;
  const values = (place: PagePlace | null): SqlValue[] => [
    conversationId,
    now,
    ...inTopic.keys,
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
  {
    after,
    places,
    topic = null,
    now,
  }: { after: PagePlace; places: number; topic: string | null; now: string },
): Promise<StoredMessage | null> {
  const db = await getDatabase();
  const inTopic = ofTopic(conversationId, topic);
  const row = await db.getFirstAsync<MessageRow>(
    `SELECT ${MESSAGE_COLUMNS} FROM messages AS m
     WHERE m.conversation_id = ? AND m.id <> m.client_message_id
       AND ${NOT_EXPIRED} AND ${inTopic.condition}
       AND (m.created_at, m.client_message_id) > (?, ?)
     ORDER BY m.created_at, m.client_message_id LIMIT 1 OFFSET ?`,
    [
      conversationId,
      now,
      ...inTopic.keys,
      after.createdAt,
      after.clientMessageId,
      places - 1,
    ],
  );
  return row && rowToMessage(row);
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
