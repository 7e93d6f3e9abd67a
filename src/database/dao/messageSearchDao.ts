import { getDatabase } from '../client';
import {
  MESSAGE_COLUMNS,
  type MessageRow,
  NEWEST_FIRST,
  NOT_EXPIRED,
  rowToMessage,
  type StoredMessage,
} from './messageRows';
import { personName } from './personName';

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
    `SELECT ${MESSAGE_COLUMNS} FROM messages AS m
     WHERE m.conversation_id = ? AND m.deleted_at IS NULL
       AND m.content IS NOT NULL AND ${NOT_EXPIRED}
       ${onlyTexts ? `AND m.message_type = 'text'` : ''}
     ORDER BY ${NEWEST_FIRST} LIMIT ?`,
    [conversationId, now, limit],
  );
  return rows.map(rowToMessage);
}

const CHAT_TITLE = `CASE c.kind WHEN 'group' THEN COALESCE(c.title, 'Group')
  ELSE COALESCE(${personName('c.peer_user_id')}, c.title, 'Chat') END`;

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
    `SELECT ${MESSAGE_COLUMNS}, ${CHAT_TITLE} AS conversation_title
     FROM messages AS m LEFT JOIN conversations AS c ON c.id = m.conversation_id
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

/** The newest first; all of them without a limit. */
export async function readStarredMessages({
  limit = -1,
  excludeConversationIds,
  now,
}: {
  limit?: number;
  excludeConversationIds: string[];
  now: string;
}): Promise<(TitledMessage & { senderName: string })[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<TitledRow & { sender_name: string }>(
    `SELECT ${MESSAGE_COLUMNS}, ${CHAT_TITLE} AS conversation_title,
       COALESCE(${personName('m.sender_id')}, 'Unknown sender') AS sender_name
     FROM messages AS m JOIN conversations AS c ON c.id = m.conversation_id
     WHERE m.starred = 1 AND m.deleted_at IS NULL AND ${NOT_EXPIRED}
       AND m.conversation_id NOT IN (SELECT value FROM json_each(?))
     ORDER BY m.created_at DESC LIMIT ?`,
    [now, JSON.stringify(excludeConversationIds), limit],
  );
  return rows.map((row) => ({
    message: rowToMessage(row),
    conversationTitle: row.conversation_title,
    senderName: row.sender_name,
  }));
}
