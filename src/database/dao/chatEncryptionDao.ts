import { getDatabase } from '../client';

async function listChats(condition: string): Promise<string[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string }>(
    `SELECT id FROM conversations WHERE ${condition} ORDER BY updated_at DESC`,
  );
  return rows.map(({ id }) => id);
}

/** Whether this phone knows of anything that the server took from a person. */
export async function hasSentTexts(conversationId: string): Promise<boolean> {
  const db = await getDatabase();
  const row = await db.getFirstAsync(
    `SELECT 1 FROM messages WHERE conversation_id = ?
       AND id <> client_message_id AND message_type <> 'system' LIMIT 1`,
    [conversationId],
  );
  return row !== null;
}

/** The chat used last comes first. */
export const listEncryptedChats = () => listChats('encryption_version > 0');
export const listPlainChats = () => listChats('encryption_version = 0');
