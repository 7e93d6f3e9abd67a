import { getDatabase } from '../client';
import { IS_OUT } from './membershipDao';
import { CHAT_NAME } from './personName';

/** What a task needs to know of its chat. */
export type TaskChat = {
  id: string;
  /** As this phone calls it. */
  name: string | null;
  /** The user is in it, and nobody else alone writes there. */
  mayWrite: boolean;
};

/** By id; chats that this phone doesn't hold are absent. */
export async function readTaskChats(
  conversationIds: string[],
  userId: string,
): Promise<Map<string, TaskChat>> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<
    Omit<TaskChat, 'mayWrite'> & { mayWrite: number }
  >(
    `SELECT c.id,
       ${CHAT_NAME} AS name,
       NOT ${IS_OUT('c.id')} AND NOT (c.admins_only_send
         AND COALESCE(own.role, 'member') = 'member') AS mayWrite
     FROM conversations AS c
     LEFT JOIN conversation_members AS own
       ON own.conversation_id = c.id AND own.user_id = ?
     WHERE c.id IN (SELECT value FROM json_each(?))`,
    [userId, JSON.stringify(conversationIds)],
  );
  return new Map(
    rows.map((row) => [row.id, { ...row, mayWrite: row.mayWrite === 1 }]),
  );
}
