import { files } from '../platform/files';
import { ACTIVE_SLOT, scopedFileName, type SlotId } from './accountSlots';

/** A sealed backup that was fetched may still wait for the right passphrase. */
const SEALED_KEPT_MS = 6 * 3_600_000;

const folderOf = (slot: SlotId) =>
  `${files.cacheFolder}${scopedFileName('backups', slot)}/`;

/** What a backup or a restore needs while it runs. */
export const BACKUP_FOLDER = folderOf(ACTIVE_SLOT);
export const OPEN_ENDING = '.db';

const startedAt = Date.now();

/** What was open when the application ended, and what is sealed and old. */
export async function removeLeftBackups(): Promise<void> {
  for (const name of await files.listAsync(BACKUP_FOLDER)) {
    const found = await files.infoAsync(BACKUP_FOLDER + name);
    const keptSince = name.includes(OPEN_ENDING)
      ? startedAt
      : Date.now() - SEALED_KEPT_MS;
    if (found && found.modifiedAt < keptSince)
      await files.removeAsync(BACKUP_FOLDER + name);
  }
}

export const removeBackupsOfSlot = (slot: SlotId): Promise<void> =>
  files.removeAsync(folderOf(slot));
