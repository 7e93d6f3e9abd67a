import { digest } from '../../platform/digest';
import { getDatabase } from '../client';

/** An entry of the chat with the assistant. */
export type AssistantMessage = {
  id: string;
  role: 'user' | 'assistant';
  text: string;
  createdAt: string;
};

const MOST = 500;

const TABLE = `CREATE TABLE IF NOT EXISTS assistant_messages (
  id TEXT PRIMARY KEY,
  role TEXT NOT NULL,
  text TEXT NOT NULL,
  created_at TEXT NOT NULL
)`;

/** The newest, oldest first. */
export async function loadAssistantHistory(): Promise<AssistantMessage[]> {
  const db = await getDatabase();
  await db.execAsync(TABLE);
  // As they were written: the phone's clock may have been set back.
  const newest = await db.getAllAsync<AssistantMessage>(
    `SELECT id, role, text, created_at AS createdAt FROM assistant_messages
     ORDER BY rowid DESC LIMIT ?`,
    [MOST],
  );
  return newest.reverse();
}

/** In one piece: a question and a new chat keep the order they were made in. */
async function write(sql: string, values: string[] = []): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync(async (tx) => {
    await tx.execAsync(TABLE);
    await tx.runAsync(sql, values);
  });
}

export async function appendAssistantMessage(
  role: AssistantMessage['role'],
  text: string,
): Promise<AssistantMessage> {
  const createdAt = new Date().toISOString();
  const message = { id: digest.randomUUID(), role, text, createdAt };
  await write(
    `INSERT INTO assistant_messages (id, role, text, created_at)
     VALUES (?, ?, ?, ?)`,
    [message.id, role, text, createdAt],
  );
  return message;
}

export const clearAssistantHistory = (): Promise<void> =>
  write('DELETE FROM assistant_messages');
