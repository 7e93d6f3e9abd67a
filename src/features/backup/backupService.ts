import type { BackupSecret } from '../../crypto/backupEnvelope';
import { fileCipherAside } from '../../crypto/fileCipherAside';
import { exportVaultKey } from '../../crypto/localKeyVault';
import { saveDatabaseTo } from '../../database/backupImage';
import { t } from '../../i18n';
import { digest } from '../../platform/digest';
import { files } from '../../platform/files';
import {
  deleteItemAsync,
  getItemAsync,
  setItemAsync,
} from '../../services/accountSecureStore';
import { BACKUP_FOLDER, removeLeftBackups } from '../../services/backupFolder';
import { requireStill, signedInUserId } from '../../services/signedInUser';
import { during } from '../../services/slowReports';
import { listObjects } from '../../services/storedObjects';
import { supabase } from '../../services/supabase';
import { removeLeftHistories } from '../../sync/importedMessages';
import {
  BACKUP_BUCKET,
  fetchBackupObject,
  serverReason,
  storeBackupObject,
} from './backupObjects';
import { CODE_LENGTH, normalizeRecoveryCode } from './recoveryCode';
import {
  openRecovery,
  readRecovery,
  type RecoveryRecord,
  requireRecovery,
  saveRecovery,
  UNSEEN_ITEM,
} from './recoveryKey';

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

/** No secret opens it: an earlier one may still be whole. */
export class DamagedBackupError extends Error {}

const REMINDED_ITEM = 'ovu_backup_code_reminded_at';
const REMINDED_EVERY_MS = 3 * 86_400_000;
export const SHORTEST_PASSPHRASE = 12;
const MOST_LISTED = 50;
const MOST_RETIRED = 100;

const ENDING = '.ovuwbackup';
const SERVER_KEY = 'backup-key.txt';
const KEY_ID = /\.([0-9a-f]{16})\.rk\.ovuwbackup$/;

function kindOf(name: string): BackupKind {
  if (name.endsWith(`.rk${ENDING}`)) return 'recovery';
  return name.endsWith(`.auto${ENDING}`) ? 'account' : 'passphrase';
}

function requireUser(): string {
  const userId = signedInUserId();
  if (userId === null) throw new Error(t('backupFailure', 'signedOut'));
  return userId;
}

function requireOwner(path: string): string {
  const userId = requireUser();
  if (!path.startsWith(`${userId}/`))
    throw new Error(t('backupFailure', 'notYours'));
  return userId;
}

function checkPassphrase(passphrase: string): void {
  if (passphrase.length < SHORTEST_PASSPHRASE)
    throw new Error(t('backupFailure', 'shortPassphrase'));
}

/** Seals the database, with the recovery key where there is no passphrase. */
export async function uploadEncryptedBackup(
  passphrase: string | null,
): Promise<CloudBackup> {
  if (passphrase !== null) checkPassphrase(passphrase);
  const userId = requireUser();
  const secret: BackupSecret =
    passphrase === null ? await requireRecovery(userId) : { passphrase };
  await removeLeftBackups();
  await removeLeftHistories();
  const name = `${BACKUP_FOLDER}chats-backup-${digest.randomUUID()}`;
  const database = `${name}.db`;
  const sealed = `${name}.json`;
  try {
    await during('backup seal', async () => {
      await saveDatabaseTo(database, userId);
      await fileCipherAside.sealBackup(database, sealed, {
        userId,
        createdAt: new Date().toISOString(),
        secret,
        vaultKey: await exportVaultKey(),
      });
      await files.removeAsync(database);
    });
    const createdAt = new Date().toISOString();
    const stamp = createdAt.replace(/[:.]/g, '-');
    const key = 'keyId' in secret ? `.${secret.keyId}.rk` : '';
    const path = `${userId}/${stamp}${key}${ENDING}`;
    const size = (await files.infoAsync(sealed))?.size ?? 0;
    await storeBackupObject(path, sealed).catch((cause: unknown) => {
      const reason = serverReason(cause);
      throw new Error(t('backupFailure', 'notUploaded', { reason }), { cause });
    });
    const kind = kindOf(path);
    return { path, createdAt, size, automatic: kind !== 'passphrase', kind };
  } finally {
    await files.removeAsync(database);
    await files.removeAsync(sealed);
  }
}

/** Newest first. */
export async function listCloudBackups(): Promise<CloudBackup[]> {
  const userId = signedInUserId();
  if (userId === null) return [];
  const { data, error } = await supabase.storage
    .from(BACKUP_BUCKET)
    .list(userId, {
      limit: MOST_LISTED,
      sortBy: { column: 'created_at', order: 'desc' },
    });
  if (error) throw new Error(serverReason(error), { cause: error });
  return data
    .filter(({ name }) => name.endsWith(ENDING))
    .map(({ name, created_at, updated_at, metadata }) => {
      const kind = kindOf(name);
      return {
        path: `${userId}/${name}`,
        createdAt: created_at ?? updated_at ?? new Date(0).toISOString(),
        size: Number(metadata?.size ?? 0),
        automatic: kind !== 'passphrase',
        kind,
      };
    });
}

/** The path of a backup names its key, so a code is tried before any download. */
async function recoveryFor(
  userId: string,
  path: string,
  typed: string | null,
): Promise<RecoveryRecord> {
  const keyId = KEY_ID.exec(path)?.[1];
  if (!keyId) throw new DamagedBackupError(t('backupFailure', 'foreign'));
  const own = await readRecovery(userId);
  if (own?.keyId === keyId) return own;
  if (typed === null || !isCompleteRecoveryCode(typed))
    throw new Error(t('backupFailure', 'needsCode'));
  return openRecovery(userId, keyId, typed);
}

function passphraseFrom(typed: string | null): string {
  if (typed === null) throw new Error(t('backupFailure', 'needsPassphrase'));
  checkPassphrase(typed);
  return typed;
}

async function fetchOnce(path: string): Promise<string> {
  const uri = BACKUP_FOLDER + path.slice(path.lastIndexOf('/') + 1);
  if (await files.infoAsync(uri)) return uri;
  try {
    await fetchBackupObject(path, uri);
  } catch (cause) {
    const reason = serverReason(cause);
    throw new Error(t('backupFailure', 'notDownloaded', { reason }), { cause });
  }
  return uri;
}

/**
 * `secret`: what was typed, a passphrase or a recovery code. A wrong code costs no
 * download, and a backup that was fetched stays here for the next try.
 */
export async function downloadAndDecryptBackup(
  path: string,
  secret: string | null,
): Promise<OpenedBackup> {
  const userId = requireOwner(path);
  const kind = kindOf(path);
  // Its key lies beside it, so the server could have made it up.
  if (kind === 'account') throw new Error(t('backupFailure', 'foreign'));
  const recovery =
    kind === 'recovery' ? await recoveryFor(userId, path, secret) : null;
  const opening = recovery ?? { passphrase: passphraseFrom(secret) };

  await removeLeftBackups();
  const sealed = await fetchOnce(path);
  const databaseUri = `${BACKUP_FOLDER}opened-${Date.now()}.db`;
  const opened = await fileCipherAside.openBackup(sealed, databaseUri, {
    userId,
    secret: opening,
  });
  if (opened.fault === 'locked')
    throw new Error(t('backupFailure', 'wrongPassphrase'));
  if (opened.fault !== null) {
    // It may have been damaged on its way.
    await files.removeAsync(sealed);
    throw new DamagedBackupError(t('backupFailure', opened.fault));
  }
  try {
    requireStill(userId);
    // From now on this phone seals with that key, too, and shows its code.
    if (recovery) await saveRecovery(recovery);
  } catch (error) {
    await files.removeAsync(databaseUri);
    throw error;
  }
  return { databaseUri, vaultKey: opened.vaultKey };
}

export async function deleteCloudBackup(path: string): Promise<void> {
  requireOwner(path);
  const bucket = supabase.storage.from(BACKUP_BUCKET);
  const { data, error } = await bucket.remove([path]);
  if (error) throw new Error(serverReason(error), { cause: error });
  // What may not be removed is passed over without a word, like what is gone.
  const isGone =
    data.length > 0 || (await listObjects(BACKUP_BUCKET, [path])).length === 0;
  if (!isGone) throw new Error(t('backup', 'deleteFailed'));
}

/** Backups whose key lies beside them. Returns how many objects went. */
export async function retireServerReadableBackups(): Promise<number> {
  const userId = requireUser();
  const bucket = supabase.storage.from(BACKUP_BUCKET);
  const { data } = await bucket.list(userId, { limit: MOST_RETIRED });
  const paths = (data ?? [])
    .filter(({ name }) => kindOf(name) === 'account' || name === SERVER_KEY)
    .map(({ name }) => `${userId}/${name}`);
  if (paths.length === 0) return 0;
  const removed = await bucket.remove(paths);
  return removed.data?.length ?? 0;
}

export async function canOpenWithoutSecret({
  kind,
  path,
}: CloudBackup): Promise<boolean> {
  const userId = signedInUserId();
  if (kind !== 'recovery' || userId === null) return false;
  const own = await readRecovery(userId);
  return own !== null && KEY_ID.exec(path)?.[1] === own.keyId;
}

export async function getRecoveryCode(): Promise<string | null> {
  const userId = signedInUserId();
  const own = userId === null ? null : await readRecovery(userId);
  return own?.code || null;
}

export async function isRecoveryCodeUnseen(): Promise<boolean> {
  try {
    const isUnseen = (await getItemAsync(UNSEEN_ITEM)) === '1';
    return isUnseen && (await getRecoveryCode()) !== null;
  } catch {
    return false;
  }
}

/** Where it can't be noted, the reminder comes once more. */
export const markRecoveryCodeSeen = (): Promise<void> =>
  deleteItemAsync(UNSEEN_ITEM).catch(() => undefined);

export async function shouldRemindRecoveryCode(): Promise<boolean> {
  if (!(await isRecoveryCodeUnseen())) return false;
  const remindedAt = await getItemAsync(REMINDED_ITEM).catch(() => null);
  return Date.now() - Number(remindedAt) > REMINDED_EVERY_MS;
}

export const noteRecoveryCodeReminder = (): Promise<void> =>
  setItemAsync(REMINDED_ITEM, String(Date.now())).catch(() => undefined);

export const isCompleteRecoveryCode = (typed: string): boolean =>
  normalizeRecoveryCode(typed).length === CODE_LENGTH;
