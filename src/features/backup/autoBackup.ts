import type { MediaBackupOptions } from './mediaBackup';

export type BackupProgress = {
  stage: 'chats' | 'media';
  done: number;
  total: number;
};

const soon = (): Promise<never> => Promise.reject(new Error('Not built yet'));

/** One at a time: whoever asks while one runs waits for it, and then has their own. */
export const backUpNow = (
  _onProgress?: (progress: BackupProgress) => void,
  _options?: MediaBackupOptions,
): Promise<void> => soon();

/** Never fails. */
export const runAutoBackupIfDue = (
  _options?: MediaBackupOptions,
): Promise<void> => Promise.resolve();

/** Fails while the secure store can't be read. */
export const getBackupPassphrase = (): Promise<string | null> => soon();
export const setBackupPassphrase = (_passphrase: string | null) => soon();

export const lastAutoBackupAt = (): Promise<string | null> => soon();
export const lastBackupSize = (): Promise<number | null> => soon();
