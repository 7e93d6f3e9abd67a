import { getDatabase } from '../client';

const PREFIX = 'status_seen:';
/** By then no status that was seen is left. */
const KEPT_MS = 2 * 24 * 3_600_000;

export async function markStatusSeen(
  statusId: string,
  now: Date,
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `INSERT INTO sync_state (key, value) VALUES (?, ?)
     ON CONFLICT (key) DO NOTHING`,
    [PREFIX + statusId, now.toISOString()],
  );
  await db.runAsync(
    `DELETE FROM sync_state
     WHERE key > '${PREFIX}' AND key < '${PREFIX}~' AND value < ?`,
    [new Date(now.getTime() - KEPT_MS).toISOString()],
  );
}

/** Those of them that this phone has shown. */
export async function getSeenStatusIds(
  statusIds: string[],
): Promise<Set<string>> {
  if (statusIds.length === 0) return new Set();
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string }>(
    `SELECT value AS id FROM json_each(?)
     WHERE '${PREFIX}' || value IN (SELECT key FROM sync_state)`,
    [JSON.stringify(statusIds)],
  );
  return new Set(rows.map(({ id }) => id));
}
