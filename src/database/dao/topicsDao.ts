import { getDatabase } from '../client';

export type ConversationTopic = {
  conversationId: string;
  /** As it was spelled first. */
  name: string;
  createdAt: string;
  lastUsedAt: string;
  /** On this phone only. */
  archivedAt: string | null;
};

type TopicRow = {
  conversation_id: string;
  name: string;
  created_at: string;
  last_used_at: string;
  archived_at: string | null;
};

/** The one used last comes first. */
export async function getConversationTopics(
  conversationId: string,
): Promise<ConversationTopic[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<TopicRow>(
    `SELECT conversation_id, name, created_at, last_used_at, archived_at
     FROM conversation_topics WHERE conversation_id = ?
     ORDER BY last_used_at DESC, name COLLATE NOCASE`,
    [conversationId],
  );
  return rows.map((row) => ({
    conversationId: row.conversation_id,
    name: row.name,
    createdAt: row.created_at,
    lastUsedAt: row.last_used_at,
    archivedAt: row.archived_at,
  }));
}

export type TopicUse = { name: string; key: string; usedAt: string };

/** True when a topic is new or was used later than known. */
export async function storeTopicUses(
  conversationId: string,
  uses: TopicUse[],
): Promise<boolean> {
  if (uses.length === 0) return false;
  const db = await getDatabase();
  const { changes } = await db.runAsync(
    `INSERT INTO conversation_topics
       (conversation_id, name, name_key, created_at, last_used_at)
     SELECT ?, value ->> 'name', value ->> 'key', value ->> 'usedAt',
       value ->> 'usedAt'
     FROM json_each(?) WHERE true
     ON CONFLICT (conversation_id, name_key) DO UPDATE SET
       last_used_at = excluded.last_used_at
     WHERE excluded.last_used_at > last_used_at`,
    [conversationId, JSON.stringify(uses)],
  );
  return changes > 0;
}

export async function storeTopicArchived(
  conversationId: string,
  key: string,
  archivedAt: string | null,
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `UPDATE conversation_topics SET archived_at = ?
     WHERE conversation_id = ? AND name_key = ?`,
    [archivedAt, conversationId, key],
  );
}

export async function deleteTopic(
  conversationId: string,
  key: string,
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `DELETE FROM conversation_topics
     WHERE conversation_id = ? AND name_key = ?`,
    [conversationId, key],
  );
}
