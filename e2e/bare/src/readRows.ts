import { openDatabaseAsync } from 'expo-sqlite';

import { sodium } from '../../../src/platform/sodium.web';

export type Row = { id: string; title: string; text: string };

type StoredRow = Row & { key: string | null };

const CHATS = `SELECT m.id, c.title, m.content AS text, k.session_key AS key
  FROM conversations AS c
  JOIN messages AS m ON m.rowid = (SELECT rowid FROM messages
    WHERE conversation_id = c.id ORDER BY created_at DESC LIMIT 1)
  LEFT JOIN plain_keys AS k ON k.conversation_id = c.id
  ORDER BY c.updated_at DESC LIMIT 20`;

const LONGEST_CHAT = `SELECT m.id, '' AS title, m.content AS text, k.session_key AS key
  FROM messages AS m LEFT JOIN plain_keys AS k USING (conversation_id)
  WHERE m.conversation_id = (SELECT conversation_id FROM messages
    GROUP BY conversation_id ORDER BY count(*) DESC LIMIT 1)
  ORDER BY created_at DESC LIMIT ?`;

async function read(sql: string, ...values: number[]): Promise<Row[]> {
  const [database] = await Promise.all([
    openDatabaseAsync('ovu_v16_final.db'),
    sodium.ready,
  ]);
  // So the application's file has to be opened in a browser.
  await database.execAsync('PRAGMA locking_mode = EXCLUSIVE');
  const rows = await database.getAllAsync<StoredRow>(sql, values);
  return rows.map(({ key, ...row }) => ({
    ...row,
    text: key
      ? sodium.aeadDecryptText(row.text, '', sodium.fromBase64(key))
      : row.text,
  }));
}

export const readChats = () => read(CHATS);
export const readMessages = (count: number) => read(LONGEST_CHAT, count);

/** From a small database of its own, which the first start fills. */
export async function readOwnChats(): Promise<Row[]> {
  const database = await openDatabaseAsync('bare.db');
  await database.execAsync(
    'CREATE TABLE IF NOT EXISTS chats (id TEXT, title TEXT, text TEXT)',
  );
  const rows = await database.getAllAsync<Row>('SELECT * FROM chats');
  if (rows.length > 0) return rows;
  const chats = await readChats();
  for (const { id, title, text } of chats)
    await database.runAsync('INSERT INTO chats VALUES (?, ?, ?)', [
      id,
      title,
      text,
    ]);
  return chats;
}
