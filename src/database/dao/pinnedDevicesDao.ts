import type { SqlRunner } from '../../platform/sqlite.types';
import { getDatabase } from '../client';

/** What this phone knows of a device since it first saw it. */
export type PinnedDevice = {
  deviceId: string;
  userId: string;
  signingPublicKey: string | null;
  kxPublicKey: string | null;
  /** Since when the device vouches for its keys; null when it never did. */
  signsSince: string | null;
  firstSeenAt: string;
  changedAt: string | null;
};

export type NoticeKind = 'new_device' | 'linked_device' | 'key_changed';

/** What is known before a device is judged. */
export type DeviceRecord = {
  pinned: PinnedDevice | null;
  /** Another device of the same person is known. */
  knowsUser: boolean;
};

/** Null keeps things as they are. */
export type DeviceUpdate = {
  pinned: PinnedDevice;
  /** Tells of the change in the chats with the person, and in this one. */
  notice: { kind: NoticeKind; conversationId: string | null } | null;
} | null;

type Device = Pick<PinnedDevice, 'deviceId' | 'userId'>;

async function readRecord(
  db: SqlRunner,
  { deviceId, userId }: Device,
): Promise<DeviceRecord> {
  const pinned = await db.getFirstAsync<PinnedDevice>(
    `SELECT device_id AS deviceId, user_id AS userId,
       signing_public_key AS signingPublicKey, kx_public_key AS kxPublicKey,
       signs_since AS signsSince, first_seen_at AS firstSeenAt,
       changed_at AS changedAt
     FROM pinned_devices WHERE device_id = ?`,
    [deviceId],
  );
  const other = await db.getFirstAsync(
    'SELECT 1 FROM pinned_devices WHERE user_id = ? LIMIT 1',
    [userId],
  );
  return { pinned, knowsUser: other !== null };
}

const writePinned = (db: SqlRunner, device: PinnedDevice) =>
  db.runAsync(
    `INSERT OR REPLACE INTO pinned_devices (device_id, user_id,
       signing_public_key, kx_public_key, signs_since, first_seen_at, changed_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
    [
      device.deviceId,
      device.userId,
      device.signingPublicKey,
      device.kxPublicKey,
      device.signsSince,
      device.firstSeenAt,
      device.changedAt,
    ],
  );

/** Returns the chats that have a new notice. */
async function writeNotices(
  db: SqlRunner,
  { deviceId, userId }: Device,
  { kind, conversationId }: { kind: NoticeKind; conversationId: string | null },
  now: string,
): Promise<string[]> {
  const written = await db.getAllAsync<{ chat: string }>(
    `INSERT OR IGNORE INTO security_notices
       (id, conversation_id, user_id, kind, created_at)
     SELECT 'sec:' || chat || ':' || ?1 || ':' || ?4, chat, ?2, ?3, ?4
     FROM (
       SELECT id AS chat FROM conversations
       WHERE kind = 'direct' AND peer_user_id = ?2
       UNION SELECT ?5 WHERE ?5 IS NOT NULL
     )
     RETURNING conversation_id AS chat`,
    [deviceId, userId, kind, now, conversationId],
  );
  return written.map(({ chat }) => chat);
}

export const readPinnedDevice = async (
  deviceId: string,
): Promise<PinnedDevice | null> =>
  (await readRecord(await getDatabase(), { deviceId, userId: '' })).pinned;

/**
 * Decides with what is known and keeps the outcome. Two who see a new device at
 * the same moment can't both take it for new: who writes looks again. Returns
 * the chats that have a new notice.
 */
export async function updatePinnedDevice(
  device: Device,
  now: string,
  decide: (record: DeviceRecord) => DeviceUpdate,
): Promise<string[]> {
  const db = await getDatabase();
  // Most devices are as they were, and a look costs less than a transaction.
  if (!decide(await readRecord(db, device))) return [];
  return db.withTransactionAsync(async (tx) => {
    const update = decide(await readRecord(tx, device));
    if (!update) return [];
    await writePinned(tx, update.pinned);
    return update.notice ? writeNotices(tx, device, update.notice, now) : [];
  });
}
