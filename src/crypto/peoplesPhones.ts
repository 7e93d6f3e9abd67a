import {
  type PinnedDevice,
  readPinnedDevicesOf,
} from '../database/dao/pinnedDevicesDao';
import { usableMemberDevices } from './chatKeyCopies';
import { isCompanion } from './deviceTrust';

/** With the keys for which this phone seals what the person may read. */
export type Phone = Pick<
  PinnedDevice,
  'deviceId' | 'userId' | 'signingPublicKey'
> & { kxPublicKey: string };

const isPhone = (device: PinnedDevice): device is PinnedDevice & Phone =>
  device.platform !== null &&
  !isCompanion(device.platform) &&
  device.kxPublicKey !== null;

/**
 * The one that somebody uses, and never a computer that is linked to it. People
 * have one phone, so of several that this one has met it is the last. `live`: the
 * devices that are still in use, where the server has said so.
 */
export async function knownPhoneOf(
  userId: string,
  live?: Set<string>,
): Promise<Phone | null> {
  const devices = await readPinnedDevicesOf(userId);
  const isLive = ({ deviceId }: PinnedDevice) => live?.has(deviceId) ?? true;
  return devices.filter(isPhone).find(isLive) ?? null;
}

/** As the server says now; null for somebody who has none with keys. */
export async function askForPhoneOf(
  userId: string,
  sharedChat: string,
): Promise<Phone | null> {
  const devices = await usableMemberDevices(sharedChat);
  return knownPhoneOf(userId, new Set(devices.map((one) => one.deviceId)));
}
