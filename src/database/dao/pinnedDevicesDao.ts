import type { SqlRunner } from '../../platform/sqlite.types';
import { getDatabase } from '../client';

/** What this phone knows of a device since it first saw it. */
export type PinnedDevice = {
  deviceId: string;
  userId: string;
  platform: string | null;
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
  notice: { kind: NoticeKind; conversationId: string } | null;
} | null;

type Device = Pick<PinnedDevice, 'deviceId' | 'userId'>;

const FIELDS = `device_id AS deviceId, user_id AS userId, platform,
  signing_public_key AS signingPublicKey, kx_public_key AS kxPublicKey,
  signs_since AS signsSince, first_seen_at AS firstSeenAt,
  changed_at AS changedAt`;

/** By their device ids. */
async function readPinned(
  db: SqlRunner,
  deviceIds: string[],
): Promise<Map<string, PinnedDevice>> {
  const rows = await db.getAllAsync<PinnedDevice>(
    `SELECT ${FIELDS} FROM pinned_devices
     WHERE device_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(deviceIds)],
  );
  return new Map(rows.map((row) => [row.deviceId, row]));
}

export const readPinnedDevices = async (deviceIds: string[]) =>
  readPinned(await getDatabase(), deviceIds);

/** Those of one person; the one that was seen first comes last. */
export async function readPinnedDevicesOf(
  userId: string,
): Promise<PinnedDevice[]> {
  const db = await getDatabase();
  return db.getAllAsync<PinnedDevice>(
    `SELECT ${FIELDS} FROM pinned_devices
     WHERE user_id = ? ORDER BY first_seen_at DESC`,
    [userId],
  );
}

/** What changes, decided with what is known; each device also knows those before it. */
async function decideAll<D extends Device>(
  db: SqlRunner,
  devices: D[],
  decide: (device: D, record: DeviceRecord) => DeviceUpdate,
): Promise<NonNullable<DeviceUpdate>[]> {
  const pinned = await readPinned(
    db,
    devices.map(({ deviceId }) => deviceId),
  );
  const people = await db.getAllAsync<{ userId: string }>(
    `SELECT DISTINCT user_id AS userId FROM pinned_devices
     WHERE user_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(devices.map(({ userId }) => userId))],
  );
  const known = new Set(people.map(({ userId }) => userId));
  const updates = [];
  for (const device of devices) {
    const update = decide(device, {
      pinned: pinned.get(device.deviceId) ?? null,
      knowsUser: known.has(device.userId),
    });
    if (!update) continue;
    updates.push(update);
    known.add(device.userId);
  }
  return updates;
}

const writePinned = (db: SqlRunner, devices: PinnedDevice[]) =>
  db.runAsync(
    `INSERT OR REPLACE INTO pinned_devices (device_id, user_id, platform,
       signing_public_key, kx_public_key, signs_since, first_seen_at, changed_at)
     SELECT value ->> 'deviceId', value ->> 'userId', value ->> 'platform',
       value ->> 'signingPublicKey', value ->> 'kxPublicKey',
       value ->> 'signsSince', value ->> 'firstSeenAt', value ->> 'changedAt'
     FROM json_each(?)`,
    [JSON.stringify(devices)],
  );

/** Returns the chats that have a new notice. */
async function writeNotices(
  db: SqlRunner,
  { deviceId, userId }: Device,
  { kind, conversationId }: { kind: NoticeKind; conversationId: string },
  now: string,
): Promise<string[]> {
  const written = await db.getAllAsync<{ chat: string }>(
    `INSERT OR IGNORE INTO security_notices
       (id, conversation_id, user_id, kind, created_at)
     SELECT 'sec:' || chat || ':' || ?1 || ':' || ?4, chat, ?2, ?3, ?4
     FROM (
       SELECT id AS chat FROM conversations
       WHERE kind = 'direct' AND peer_user_id = ?2
       UNION SELECT ?5
     )
     RETURNING conversation_id AS chat`,
    [deviceId, userId, kind, now, conversationId],
  );
  return written.map(({ chat }) => chat);
}

/**
 * Decides with what is known and keeps the outcome. Two who see a new device at
 * the same moment can't both take it for new: who writes looks again. Returns
 * the chats that have a new notice.
 */
export async function updatePinnedDevices<D extends Device>(
  devices: D[],
  now: string,
  decide: (device: D, record: DeviceRecord) => DeviceUpdate,
): Promise<string[]> {
  const db = await getDatabase();
  // Most devices are as they were, and a look costs less than a transaction.
  if ((await decideAll(db, devices, decide)).length === 0) return [];
  return db.withTransactionAsync(async (tx) => {
    const updates = await decideAll(tx, devices, decide);
    await writePinned(
      tx,
      updates.map(({ pinned }) => pinned),
    );
    const warned: string[] = [];
    for (const { pinned, notice } of updates)
      if (notice) warned.push(...(await writeNotices(tx, pinned, notice, now)));
    return warned;
  });
}
