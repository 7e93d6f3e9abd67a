import { getDatabase } from '../client';

export async function listEncryptedChats(): Promise<string[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string }>(
    'SELECT id FROM conversations WHERE encryption_version > 0',
  );
  return rows.map(({ id }) => id);
}

export type PlainChat = {
  id: string;
  /** The user's place among the members, by user id, from 0. */
  position: number;
};

/** Chats of the user that aren't encrypted yet; the one used last comes first. */
export async function listPlainChats(userId: string): Promise<PlainChat[]> {
  const db = await getDatabase();
  return db.getAllAsync<PlainChat>(
    `SELECT c.id, (SELECT COUNT(*) FROM conversation_members AS other
       WHERE other.conversation_id = c.id AND other.user_id < me.user_id
     ) AS position
     FROM conversations AS c
     JOIN conversation_members AS me
       ON me.conversation_id = c.id AND me.user_id = ?
     WHERE c.encryption_version = 0
     ORDER BY c.updated_at DESC`,
    [userId],
  );
}
