import { getDatabase } from '../client';

const MOST_KEPT = 300;

/** As it was read last. */
export type ShownItem = { id: string; item: unknown };

/** Unless its message has gone meanwhile. The oldest make room. */
export async function keepShownItem(
  clientMessageId: string,
  { id, item }: ShownItem,
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `INSERT OR REPLACE INTO shown_items (client_message_id, item_id, item)
     SELECT client_message_id, ?, ? FROM messages
     WHERE client_message_id = ? AND deleted_at IS NULL LIMIT 1`,
    [id, JSON.stringify(item), clientMessageId],
  );
  await db.runAsync(
    `DELETE FROM shown_items WHERE rowid <= (
       SELECT rowid FROM shown_items ORDER BY rowid DESC LIMIT 1 OFFSET ?)`,
    [MOST_KEPT],
  );
}

export async function readShownItems(
  clientMessageIds: string[],
): Promise<ShownItem[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string; item: string }>(
    `SELECT item_id AS id, item FROM shown_items
     WHERE client_message_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(clientMessageIds)],
  );
  return rows.map(({ id, item }) => ({ id, item: JSON.parse(item) }));
}
