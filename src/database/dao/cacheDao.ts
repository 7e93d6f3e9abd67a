import { getDatabase } from '../client';
import { IS_ABSENT } from './absencesDao';
import { IS_OUT } from './membershipDao';

/** Earlier releases noted only the first. */
const isLeft = (chat: string) => `(${IS_ABSENT(chat)} OR ${IS_OUT(chat)})`;

/** What the server can't give back, or not with the marks that it has here. */
const STAYS = `id = client_message_id OR starred = 1 OR pinned_at IS NOT NULL
  OR client_message_id IN (SELECT client_message_id FROM outbox
    UNION ALL SELECT client_message_id FROM media_upload_queue)
  OR ${isLeft('conversation_id')}`;

/**
 * Takes chats and messages off this phone. Each is noted, so that the next
 * catch-up brings it back, and nothing that the person had deleted. Returns the
 * chats that had some.
 */
export async function clearCachedChats(): Promise<string[]> {
  const db = await getDatabase();
  const chats = await db.withTransactionAsync(async (tx) => {
    const known = await tx.getAllAsync<{ id: string }>(
      'SELECT id FROM conversations',
    );
    await tx.runAsync(
      `INSERT OR REPLACE INTO cleared_messages
       SELECT id, conversation_id, sync_status FROM messages WHERE NOT (${STAYS})`,
    );
    await tx.runAsync(
      'DELETE FROM messages WHERE id IN (SELECT id FROM cleared_messages)',
    );
    await tx.runAsync(
      `INSERT OR REPLACE INTO sync_state (key, value)
       SELECT DISTINCT 'cleared:' || conversation_id, '' FROM cleared_messages`,
    );
    await tx.runAsync(`DELETE FROM conversations WHERE NOT ${isLeft('id')}`);
    return known.map(({ id }) => id);
  });
  try {
    // The room is free only when the file is written anew.
    await db.execAsync('VACUUM');
  } catch (error) {
    console.warn('[DB] Could not shrink the file:', error);
  }
  return chats;
}

/** Chats that were cleared and haven't come back whole yet. */
export async function listClearedChats(): Promise<string[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string }>(
    `SELECT substr(key, 9) AS id FROM sync_state
     WHERE key > 'cleared:' AND key < 'cleared;'`,
  );
  return rows.map(({ id }) => id);
}

/** All that the server still has of them is here again. */
export async function settleClearedChats(ids: string[]): Promise<void> {
  if (ids.length === 0) return;
  const db = await getDatabase();
  await db.withTransactionAsync(async (tx) => {
    const chats = [JSON.stringify(ids)];
    await tx.runAsync(
      `DELETE FROM cleared_messages
       WHERE conversation_id IN (SELECT value FROM json_each(?))`,
      chats,
    );
    await tx.runAsync(
      `DELETE FROM sync_state
       WHERE key IN (SELECT 'cleared:' || value FROM json_each(?))`,
      chats,
    );
  });
}

const USAGE = {
  databaseSizeBytes: `SELECT page_count * page_size
    FROM pragma_page_count(), pragma_page_size()`,
  messageCount: 'SELECT COUNT(*) FROM messages',
  conversationCount: 'SELECT COUNT(*) FROM conversations',
  pendingOutboxCount: 'SELECT COUNT(*) FROM outbox',
};
export type DatabaseUsage = Record<keyof typeof USAGE, number>;

export async function readDatabaseUsage(): Promise<DatabaseUsage> {
  const db = await getDatabase();
  const columns = Object.entries(USAGE).map(
    ([name, query]) => `(${query}) AS ${name}`,
  );
  const row = await db.getFirstAsync<DatabaseUsage>(
    `SELECT ${columns.join(', ')}`,
  );
  if (!row) throw new Error('The database gives no figures');
  return row;
}
