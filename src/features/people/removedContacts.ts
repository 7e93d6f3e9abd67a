import {
  listSyncStateKeys,
  removeSyncState,
  writeSyncState,
} from '../../database/dao/syncStateDao';

/**
 * Who was taken off the contact list stays off it, although the address book
 * still holds them and every scan finds them again.
 */
const PREFIX = 'removed_contact:';

export const markContactRemoved = (userId: string) =>
  writeSyncState(PREFIX + userId, new Date().toISOString());

export const unmarkContactRemoved = (userId: string) =>
  removeSyncState(PREFIX + userId);

export async function removedContactIds(): Promise<Set<string>> {
  const keys = await listSyncStateKeys(PREFIX);
  return new Set(keys.map((key) => key.slice(PREFIX.length)));
}
