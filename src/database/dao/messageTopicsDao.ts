import { getDatabase } from '../client';
import {
  MESSAGE_COLUMNS,
  type MessageRow,
  NEWEST_FIRST,
  rowToMessage,
  type StoredMessage,
  typesInSql,
} from './messageRows';

/** Stands for the topic of a text that can't be opened yet. No name has a "#". */
export const SEALED = '#';

/** `topic`: its key, `SEALED`, or null for none. */
export type SortedText = { message: StoredMessage; topic: string | null };

const asJson = (texts: SortedText[]) =>
  JSON.stringify(
    texts.map(({ message, topic }) => ({
      id: message.clientMessageId,
      content: message.storedContent,
      topic,
    })),
  );

/** Texts that came or changed since their place in the chat was looked through. */
export async function readChangedTexts(
  conversationId: string,
  limit: number,
): Promise<StoredMessage[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<MessageRow>(
    `SELECT ${MESSAGE_COLUMNS} FROM message_topics AS t
     CROSS JOIN messages AS m ON m.conversation_id = t.conversation_id
       AND m.client_message_id = t.client_message_id
     WHERE t.conversation_id = ? AND t.topic_key IS NULL LIMIT ?`,
    [conversationId, limit],
  );
  return rows.map(rowToMessage);
}

/** One that has changed once more meanwhile stays to be read. */
export async function storeChangedTopics(
  conversationId: string,
  texts: SortedText[],
): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync(async (tx) => {
    await tx.runAsync(
      `UPDATE message_topics SET topic_key = COALESCE(text.value ->> 'topic', '')
       FROM json_each(?2) AS text CROSS JOIN messages AS m
         ON m.conversation_id = ?1 AND m.client_message_id = text.value ->> 'id'
       WHERE message_topics.conversation_id = ?1
         AND message_topics.client_message_id = m.client_message_id
         AND m.content IS text.value ->> 'content'`,
      [conversationId, asJson(texts)],
    );
    await tx.runAsync(
      `DELETE FROM message_topics WHERE conversation_id = ? AND topic_key = ''`,
      [conversationId],
    );
  });
}

type PlaceRow = { created_at: string; client_message_id: string };

/** Before the newest message, and behind the oldest. */
const START = { created_at: '~', client_message_id: '' };
const END = { created_at: '', client_message_id: '' };

/** How far back the chat has been looked through. */
async function placeOf(conversationId: string): Promise<PlaceRow> {
  const db = await getDatabase();
  const place = await db.getFirstAsync<PlaceRow>(
    `SELECT created_at, client_message_id FROM sorted_chats
     WHERE conversation_id = ?`,
    [conversationId],
  );
  return place ?? START;
}

async function storePlace(
  conversationId: string,
  { created_at: createdAt, client_message_id: clientMessageId }: PlaceRow,
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync('INSERT OR REPLACE INTO sorted_chats VALUES (?, ?, ?)', [
    conversationId,
    createdAt,
    clientMessageId,
  ]);
}

/** The newest messages with room for a topic that weren't looked through yet. */
export async function readUnsortedTexts(
  conversationId: string,
  limit: number,
): Promise<StoredMessage[]> {
  const place = await placeOf(conversationId);
  if (place.created_at === END.created_at) return [];
  // From here on the database notes by itself what comes and changes.
  if (place === START) await storePlace(conversationId, START);
  const db = await getDatabase();
  const rows = await db.getAllAsync<MessageRow>(
    `SELECT ${MESSAGE_COLUMNS} FROM messages AS m
     WHERE m.conversation_id = ? AND m.content IS NOT NULL
       AND m.message_type IN (${typesInSql(({ takesTopic }) => takesTopic)})
       AND (m.created_at, m.client_message_id) < (?, ?)
     ORDER BY ${NEWEST_FIRST} LIMIT ?`,
    [conversationId, place.created_at, place.client_message_id, limit],
  );
  return rows.map(rowToMessage);
}

/** `isLast`: behind them there is nothing more to look through. */
export async function storeTopics(
  conversationId: string,
  texts: SortedText[],
  isLast: boolean,
): Promise<void> {
  const withTopic = texts.filter(({ topic }) => topic !== null);
  const db = await getDatabase();
  if (withTopic.length > 0)
    await db.runAsync(
      `INSERT INTO message_topics
       SELECT m.conversation_id, m.client_message_id, m.created_at,
         text.value ->> 'topic'
       FROM json_each(?2) AS text CROSS JOIN messages AS m
         ON m.conversation_id = ?1 AND m.client_message_id = text.value ->> 'id'
       WHERE true ON CONFLICT DO NOTHING`,
      [conversationId, asJson(withTopic)],
    );
  // Not before: what ends the application in between has them read again.
  const oldest = texts.at(-1)?.message;
  await storePlace(
    conversationId,
    isLast || !oldest
      ? END
      : {
          created_at: oldest.createdAt,
          client_message_id: oldest.clientMessageId,
        },
  );
}
