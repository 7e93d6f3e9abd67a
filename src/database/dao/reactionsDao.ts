import { getDatabase } from '../client';
import type { Reaction } from '../records';

/** As the server announces it; a removal comes without a time. */
export type ReactionRow = {
  message_id: string;
  user_id: string;
  conversation_id: string;
  emoji: string;
  created_at: string | null;
};

/** Messages without reactions are absent. */
export async function getReactionsForMessages(
  messageIds: string[],
): Promise<Map<string, Reaction[]>> {
  const byMessage = new Map<string, Reaction[]>();
  if (messageIds.length === 0) return byMessage;
  const db = await getDatabase();
  const rows = await db.getAllAsync<ReactionRow>(
    `SELECT message_id, user_id, emoji FROM message_reactions
     WHERE message_id IN (SELECT value FROM json_each(?))
     ORDER BY created_at`,
    [JSON.stringify(messageIds)],
  );
  for (const { message_id: messageId, user_id: userId, emoji } of rows) {
    const reaction = { messageId, userId, emoji };
    const others = byMessage.get(messageId);
    if (others) others.push(reaction);
    else byMessage.set(messageId, [reaction]);
  }
  return byMessage;
}

const INSERT = `INSERT INTO message_reactions
    (message_id, user_id, conversation_id, emoji, created_at)
  SELECT value ->> 'message_id', value ->> 'user_id',
    value ->> 'conversation_id', value ->> 'emoji',
    COALESCE(value ->> 'created_at', ?)
  FROM json_each(?) WHERE true
  ON CONFLICT (message_id, user_id, emoji) DO NOTHING`;

export async function upsertReactionsLocal(rows: ReactionRow[]): Promise<void> {
  if (rows.length === 0) return;
  const db = await getDatabase();
  await db.runAsync(INSERT, [new Date().toISOString(), JSON.stringify(rows)]);
}

export const upsertReactionLocal = (row: ReactionRow) =>
  upsertReactionsLocal([row]);

type ReactionName = Pick<ReactionRow, 'message_id' | 'user_id' | 'emoji'>;

/** Returns how many there were. */
export async function removeReactionsLocal(
  rows: ReactionName[],
): Promise<number> {
  if (rows.length === 0) return 0;
  const db = await getDatabase();
  const { changes } = await db.runAsync(
    `DELETE FROM message_reactions WHERE (message_id, user_id, emoji) IN
       (SELECT value ->> 'message_id', value ->> 'user_id', value ->> 'emoji'
        FROM json_each(?))`,
    [JSON.stringify(rows)],
  );
  return changes;
}

/** False when there was none. */
export const removeReactionLocal = async (row: ReactionName) =>
  (await removeReactionsLocal([row])) > 0;

export async function countReactions(conversationId: string): Promise<number> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ count: number }>(
    `SELECT COUNT(*) AS count FROM message_reactions WHERE conversation_id = ?`,
    [conversationId],
  );
  return row?.count ?? 0;
}

/** Makes the chat's reactions equal to the server's. */
export async function replaceReactions(
  conversationId: string,
  rows: ReactionRow[],
): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync(async (tx) => {
    await tx.runAsync(
      'DELETE FROM message_reactions WHERE conversation_id = ?',
      [conversationId],
    );
    await tx.runAsync(INSERT, [new Date().toISOString(), JSON.stringify(rows)]);
  });
}
