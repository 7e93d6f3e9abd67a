import { getDatabase } from '../client';
import { removeSyncState } from './syncStateDao';

const PREFIX = 'out_of:';

/** `chat`: the column that names the chat which the account may be out of. */
export const IS_ABSENT = (chat: string) => `EXISTS (
  SELECT 1 FROM sync_state WHERE key = '${PREFIX}' || ${chat})`;

export async function listHeldChats(): Promise<string[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ id: string }>(
    'SELECT id FROM conversations',
  );
  return rows.map(({ id }) => id);
}

/** The account isn't in these. The first such time stays. */
export async function noteAbsences(
  conversationIds: string[],
  since: string,
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `INSERT INTO sync_state (key, value)
     SELECT '${PREFIX}' || value, ? FROM json_each(?) WHERE true
     ON CONFLICT (key) DO NOTHING`,
    [since, JSON.stringify(conversationIds)],
  );
}

/** Chats that the account is in again, and since when it was out of them. */
export async function listReturns(
  memberOf: string[],
): Promise<{ conversationId: string; outSince: string }[]> {
  const db = await getDatabase();
  return db.getAllAsync(
    `SELECT chat.value AS conversationId, state.value AS outSince
     FROM json_each(?) AS chat
     JOIN sync_state AS state ON state.key = '${PREFIX}' || chat.value`,
    [JSON.stringify(memberOf)],
  );
}

export const settleReturn = (conversationId: string) =>
  removeSyncState(PREFIX + conversationId);
