import { files } from '../platform/files';
import { ACTIVE_SLOT, scopedFileName, type SlotId } from './accountSlots';

/** A backup that was fetched waits that long for the right passphrase. */
const KEPT_MS = 6 * 3_600_000;

const folderOf = (slot: SlotId) =>
  `${files.cacheFolder}${scopedFileName('backups', slot)}/`;

/** What a backup or a restore needs while it runs. */
export const BACKUP_FOLDER = folderOf(ACTIVE_SLOT);

const startedAt = Date.now();

/** What was there when the application began, as it is after a restore, or is old. */
export async function removeLeftBackups(): Promise<void> {
  const keptSince = Math.max(startedAt, Date.now() - KEPT_MS);
  for (const name of await files.listAsync(BACKUP_FOLDER)) {
    const found = await files.infoAsync(BACKUP_FOLDER + name);
    if (found && found.modifiedAt < keptSince)
      await files.removeAsync(BACKUP_FOLDER + name);
  }
}

export const removeBackupsOfSlot = (slot: SlotId): Promise<void> =>
  files.removeAsync(folderOf(slot));
