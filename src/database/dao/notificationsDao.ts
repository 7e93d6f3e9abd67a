import { getDatabase } from '../client';
import { IS_OUT } from './membershipDao';
import {
  MESSAGE_COLUMNS,
  type MessageRow,
  rowToMessage,
  type StoredMessage,
} from './messageRows';
import { savedName } from './personName';

/** A message of which a push tells. */
export type Announced = {
  messageId: string;
  conversationId: string;
  senderId?: string;
};

/** All that its notification depends on. */
export type News = {
  messageId: string;
  /** Null while this phone doesn't have it. */
  message: StoredMessage | null;
  /** It was read or deleted, or its time has ended. */
  isOver: boolean;
  isMuted: boolean;
  /** The user has left the chat. */
  isOut: boolean;
  /** Only its admins write there, and nobody knows that the user is one. */
  isReadOnly: boolean;
  /** As the user has saved them. */
  writer: string | null;
  group: string | null;
};

type NewsRow = {
  messageId: string;
  isOver: number;
  isMuted: number;
  isOut: number;
  isReadOnly: number;
  writer: string | null;
  group: string | null;
} & (MessageRow | { id: null });

export async function readNews(
  announced: Announced[],
  userId: string,
  now: string,
): Promise<News[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<NewsRow>(
    `SELECT told.value ->> 'messageId' AS messageId, ${MESSAGE_COLUMNS},
       COALESCE(state.is_read = 1 OR m.deleted_at IS NOT NULL
         OR m.expires_at <= ?, 0) AS isOver,
       COALESCE(own.muted_until > ?, 0) AS isMuted,
       ${IS_OUT("(told.value ->> 'conversationId')")} AS isOut,
       COALESCE(c.admins_only_send, 0)
         AND COALESCE(own.role, 'member') = 'member' AS isReadOnly,
       ${savedName("COALESCE(m.sender_id, told.value ->> 'senderId')")} AS writer,
       CASE c.kind WHEN 'group' THEN c.title END AS "group"
     FROM json_each(?) AS told
     LEFT JOIN messages AS m ON m.id = told.value ->> 'messageId'
     LEFT JOIN local_message_state AS state ON state.message_id = m.id
     LEFT JOIN conversations AS c ON c.id = told.value ->> 'conversationId'
     LEFT JOIN conversation_members AS own
       ON own.conversation_id = c.id AND own.user_id = ?`,
    [now, now, JSON.stringify(announced), userId],
  );
  return rows.map((row) => ({
    messageId: row.messageId,
    message: row.id === null ? null : rowToMessage(row),
    isOver: row.isOver === 1,
    isMuted: row.isMuted === 1,
    isOut: row.isOut === 1,
    isReadOnly: row.isReadOnly === 1,
    writer: row.writer,
    group: row.group,
  }));
}
