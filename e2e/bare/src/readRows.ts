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

const NEWEST_TEXTS = `SELECT m.id, '' AS title, m.content AS text, k.session_key AS key
  FROM messages AS m LEFT JOIN plain_keys AS k USING (conversation_id)
  WHERE m.message_type = 'text' AND m.content IS NOT NULL
  ORDER BY m.created_at DESC LIMIT ? OFFSET ?`;

async function open() {
  const [database] = await Promise.all([
    openDatabaseAsync('ovu_v16_final.db'),
    sodium.ready,
  ]);
  // So the application's file has to be opened in a browser.
  await database.execAsync('PRAGMA locking_mode = EXCLUSIVE');
  return database;
}
let opened: ReturnType<typeof open> | undefined;

async function read(sql: string, ...values: number[]): Promise<Row[]> {
  const database = await (opened ??= open());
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

/** Among the newest 4,000. What is found among the first is there at once. */
export async function findTexts(word: string, count: number): Promise<Row[]> {
  const found: Row[] = [];
  for (const [start, length] of [
    [0, 200],
    [200, 3_800],
  ] as const) {
    const rows = await read(NEWEST_TEXTS, length, start);
    found.push(...rows.filter(({ text }) => text.toLowerCase().includes(word)));
    if (found.length >= count) break;
  }
  return found.slice(0, count);
}
