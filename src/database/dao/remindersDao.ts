import { getDatabase } from '../client';
import { IS_OUT } from './membershipDao';
import {
  MESSAGE_COLUMNS,
  type MessageRow,
  NOT_EXPIRED,
  rowToMessage,
  type StoredMessage,
} from './messageRows';
import { CHAT_NAME } from './personName';

/** A message of which somebody is to be reminded, and what its chat is called. */
export type Reminded = { message: StoredMessage; chat: string | null };

/** Without those that are gone, or whose chat the user has left. */
export async function readReminded(
  messages: { conversationId: string; clientMessageId: string }[],
  now: string,
): Promise<Reminded[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<MessageRow & { chat: string | null }>(
    `SELECT ${MESSAGE_COLUMNS},
       ${CHAT_NAME} AS chat
     FROM json_each(?) AS wanted
     JOIN messages AS m
       ON m.conversation_id = wanted.value ->> 'conversationId'
       AND m.client_message_id = wanted.value ->> 'clientMessageId'
     JOIN conversations AS c ON c.id = m.conversation_id
     WHERE m.deleted_at IS NULL AND ${NOT_EXPIRED} AND NOT ${IS_OUT('c.id')}`,
    [JSON.stringify(messages), now],
  );
  return rows.map(({ chat, ...row }) => ({ message: rowToMessage(row), chat }));
}
