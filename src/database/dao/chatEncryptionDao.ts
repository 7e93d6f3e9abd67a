import { getDatabase } from '../client';

async function listChats(condition: string): Promise<string[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string }>(
    `SELECT id FROM conversations WHERE ${condition} ORDER BY updated_at DESC`,
  );
  return rows.map(({ id }) => id);
}

/** The chat used last comes first. */
export const listEncryptedChats = () => listChats('encryption_version > 0');
export const listPlainChats = () => listChats('encryption_version = 0');
