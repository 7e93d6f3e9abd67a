import { getDatabase } from '../client';

/** Empty when the chat has none. */
export async function getConversationDraft(
  conversationId: string,
): Promise<string> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ content: string }>(
    'SELECT content FROM drafts WHERE conversation_id = ?',
    [conversationId],
  );
  return row?.content ?? '';
}

export async function saveConversationDraft(
  conversationId: string,
  content: string,
): Promise<void> {
  const db = await getDatabase();
  if (content === '')
    await db.runAsync('DELETE FROM drafts WHERE conversation_id = ?', [
      conversationId,
    ]);
  else
    await db.runAsync(
      `INSERT INTO drafts (conversation_id, content, updated_at) VALUES (?, ?, ?)
       ON CONFLICT (conversation_id) DO UPDATE SET
         content = excluded.content, updated_at = excluded.updated_at`,
      [conversationId, content, new Date().toISOString()],
    );
}
