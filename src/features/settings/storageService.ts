import {
  clearCachedChats,
  type DatabaseUsage,
  readDatabaseUsage,
} from '../../database/dao/cacheDao';
import { MEDIA_FOLDER } from '../../media/mediaFolder';
import { files } from '../../platform/files';
import { chatsChanged } from '../../services/chatChanges';
import { catchUpAllConversations } from '../../sync/catchUp';
import { beginFirstCatchUp } from '../../sync/firstCatchUp';
import { runFullSyncPass } from '../../sync/syncEngine';

export type StorageBreakdown = DatabaseUsage & {
  mediaBytes: number;
  mediaFileCount: number;
};

export async function getStorageBreakdown(): Promise<StorageBreakdown> {
  const [database, media] = await Promise.all([
    readDatabaseUsage(),
    files.usageAsync(MEDIA_FOLDER),
  ]);
  return {
    ...database,
    mediaBytes: media.bytes,
    mediaFileCount: media.files,
  };
}

/**
 * Takes chats and messages off this phone; the server gives them back at once.
 * Fails while it can't be reached: nobody would know which chats it still gives.
 */
export async function clearLocalCache(): Promise<void> {
  await catchUpAllConversations();
  const cleared = await clearCachedChats();
  await beginFirstCatchUp();
  chatsChanged(cleared);
  void runFullSyncPass();
}

const KIB = 1024;

/** Figures that are compared with each other: no unit above megabytes. */
export function formatBytes(count: number): string {
  if (count < KIB) return `${count} B`;
  return count < KIB * KIB
    ? `${(count / KIB).toFixed(1)} KB`
    : `${(count / KIB / KIB).toFixed(1)} MB`;
}
