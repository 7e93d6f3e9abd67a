import { getDatabase } from '../client';

/**
 * Why a key opens texts, but seals none: nobody vouches for it, or nobody can
 * tell whether the others were handed the same one.
 */
export type KeyFlaw = 'unsigned' | 'unchecked';

export type StoredKey = {
  conversationId: string;
  epoch: number;
  /** Sealed with the vault key; plain only when an older release wrote it. */
  stored: string;
  flaw?: KeyFlaw | null;
};

const FIELDS = `conversation_id AS conversationId, key_epoch AS epoch,
  session_key AS stored, flaw`;

export async function readSessionKey(
  conversationId: string,
  epoch: number,
): Promise<string | null> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ session_key: string }>(
    `SELECT session_key FROM local_session_keys
     WHERE conversation_id = ? AND key_epoch = ?`,
    [conversationId, epoch],
  );
  return row?.session_key ?? null;
}

/** Of many chats, each at one step of its history. */
export async function listSessionKeysAt(
  wanted: { conversationId: string; epoch: number }[],
): Promise<StoredKey[]> {
  const db = await getDatabase();
  return db.getAllAsync<StoredKey>(
    `SELECT ${FIELDS} FROM local_session_keys
     WHERE (conversation_id, key_epoch) IN (
       SELECT value ->> 'conversationId', value ->> 'epoch' FROM json_each(?))`,
    [JSON.stringify(wanted)],
  );
}

export async function writeSessionKeys(keys: StoredKey[]): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `INSERT INTO local_session_keys
       (conversation_id, key_epoch, session_key, flaw)
     SELECT value ->> 'conversationId', value ->> 'epoch', value ->> 'stored',
       value ->> 'flaw'
     FROM json_each(?) WHERE TRUE
     ON CONFLICT (conversation_id, key_epoch)
       DO UPDATE SET session_key = excluded.session_key, flaw = excluded.flaw`,
    [JSON.stringify(keys)],
  );
}

/** False when somebody wrote another value meanwhile. */
export async function replaceSessionKey(
  { conversationId, epoch, stored }: StoredKey,
  replacement: string,
): Promise<boolean> {
  const db = await getDatabase();
  const { changes } = await db.runAsync(
    `UPDATE local_session_keys SET session_key = ?
     WHERE conversation_id = ? AND key_epoch = ? AND session_key = ?`,
    [replacement, conversationId, epoch, stored],
  );
  return changes > 0;
}

/** Newest first. */
export async function listSessionKeysOfChat(
  conversationId: string,
): Promise<StoredKey[]> {
  const db = await getDatabase();
  return db.getAllAsync<StoredKey>(
    `SELECT ${FIELDS} FROM local_session_keys
     WHERE conversation_id = ? ORDER BY key_epoch DESC`,
    [conversationId],
  );
}

export async function listSessionKeys(): Promise<StoredKey[]> {
  const db = await getDatabase();
  return db.getAllAsync<StoredKey>(
    `SELECT ${FIELDS} FROM local_session_keys
     ORDER BY conversation_id, key_epoch DESC`,
  );
}

const IS_ENCRYPTED = `m.encryption_version > 0 AND m.content IS NOT NULL
  AND m.deleted_at IS NULL`;
const LACKS_KEY = `NOT EXISTS (
  SELECT 1 FROM local_session_keys AS k
  WHERE k.conversation_id = m.conversation_id AND k.key_epoch = m.key_epoch)`;

/** Of a message under the name m: encrypted with a key that isn't on this phone. */
export const IS_SEALED = `(${IS_ENCRYPTED} AND ${LACKS_KEY})`;

/** By chat: the newest key that its messages need and this phone doesn't hold. */
export async function listMissingKeys(): Promise<
  { conversationId: string; epoch: number }[]
> {
  const db = await getDatabase();
  return db.getAllAsync(
    `SELECT conversation_id AS conversationId, MAX(key_epoch) AS epoch
     FROM (SELECT DISTINCT conversation_id, key_epoch
       FROM messages AS m WHERE ${IS_ENCRYPTED}) AS m
     WHERE ${LACKS_KEY} GROUP BY conversation_id`,
  );
}
