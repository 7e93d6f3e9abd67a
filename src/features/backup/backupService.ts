/** Which secret opens a backup; `account` is of an older time, and never opened. */
export type BackupKind = 'recovery' | 'account' | 'passphrase';

/** A copy of all chats in the account's own folder on the server, sealed. */
export type CloudBackup = {
  path: string;
  createdAt: string;
  /** In bytes. */
  size: number;
  automatic: boolean;
  kind: BackupKind;
};

/** A backup on this phone, opened. Whoever has it removes the file. */
export type OpenedBackup = {
  databaseUri: string;
  /** What the chat keys in that database are sealed with. */
  vaultKey: Uint8Array | null;
};

const soon = (): Promise<never> => Promise.reject(new Error('Not built yet'));

/** Seals the database, with the recovery key where there is no passphrase. */
export const uploadEncryptedBackup = (
  _passphrase: string | null,
): Promise<CloudBackup> => soon();

/** Newest first. */
export const listCloudBackups = (): Promise<CloudBackup[]> => soon();

/**
 * `secret`: what was typed, a passphrase or a recovery code. A wrong code costs no
 * download, and a backup that was fetched stays here for the next passphrase.
 */
export const downloadAndDecryptBackup = (
  _path: string,
  _secret: string | null,
): Promise<OpenedBackup> => soon();

export const deleteCloudBackup = (_path: string): Promise<void> => soon();

/** Backups whose key lies beside them. Returns how many objects went. */
export const retireServerReadableBackups = (): Promise<number> => soon();

export const canOpenWithoutSecret = (_backup: CloudBackup): Promise<boolean> =>
  soon();

export const getRecoveryCode = (): Promise<string | null> => soon();
export const isRecoveryCodeUnseen = (): Promise<boolean> => soon();
export const markRecoveryCodeSeen = (): Promise<void> => soon();
export const shouldRemindRecoveryCode = (): Promise<boolean> => soon();
export const noteRecoveryCodeReminder = (): Promise<void> => soon();

export const isCompleteRecoveryCode = (_typed: string): boolean => false;
