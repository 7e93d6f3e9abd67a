export type MediaBackupOptions = { deadlineAt?: number };

const soon = (): Promise<never> => Promise.reject(new Error('Not built yet'));

/**
 * Copies the files of this phone that aren't backed up. One that fails doesn't hold
 * up the others; the run fails at its end.
 */
export const backUpMedia = (
  _userId: string,
  _includeVideos: boolean,
  _onProgress?: (done: number, total: number) => void,
  _options?: MediaBackupOptions,
): Promise<{ uploaded: number; left: number }> => soon();

/** Removes copies that belong to no file any more. */
export const pruneMediaBackup = (_userId: string): Promise<void> => soon();

/** Before the first backup of the chats, which carries it. */
export const mediaBackupKey = (_create: boolean): Promise<Uint8Array | null> =>
  soon();

/** Attachments that have a copy in the bucket, for a database that is restored. */
export const listMediaCopies = (_userId: string): Promise<string[]> => soon();

export const cloudMediaSummary = (): Promise<{
  files: number;
  bytes: number;
}> => soon();

/** Stands from a restore until all backed-up files are here again. */
export const MEDIA_RESTORE_PENDING_KEY = 'media_restore_pending';

/** Never fails: what can't come now comes with the next call. */
export const restoreBackedUpMediaIfPending = (): Promise<void> =>
  Promise.resolve();
