import { openBackupKey, sealBackupKey } from '../../crypto/backupKey';
import { t } from '../../i18n';
import { FileGoneError } from '../../media/fetchFile';
import { files } from '../../platform/files';
import { sodium } from '../../platform/sodium';
import { getItemAsync, setItemAsync } from '../../services/accountSecureStore';
import { BACKUP_FOLDER } from '../../services/backupFolder';
import { requireStill } from '../../services/signedInUser';
import { shared } from '../../utils/shared';
import {
  fetchBackupObject,
  serverReason,
  storeBackupObject,
} from './backupObjects';
import {
  formatRecoveryCode,
  newRecoveryCode,
  normalizeRecoveryCode,
} from './recoveryCode';

const RECORD_ITEM = 'ovu_backup_recovery';
export const UNSEEN_ITEM = 'ovu_backup_code_unseen';
const KEY_BYTES = 32;
const KEY_ID_BYTES = 8;

/** What this phone seals its backups with, and the code that a new phone needs. */
export type RecoveryRecord = {
  userId: string;
  keyId: string;
  /** In Base64. */
  key: string;
  code: string;
};

function parse(json: string): Partial<RecoveryRecord> {
  try {
    return { ...(JSON.parse(json) as Partial<RecoveryRecord>) };
  } catch {
    return {};
  }
}

/** Fails while the secure store can't be read: that is no missing record. */
export async function readRecovery(
  userId: string,
): Promise<RecoveryRecord | null> {
  const { keyId, key, code, ...stored } = parse(
    (await getItemAsync(RECORD_ITEM)) ?? '{}',
  );
  if (stored.userId !== userId || !keyId || !key) return null;
  return { userId, keyId, key, code: code ?? '' };
}

export const saveRecovery = (record: RecoveryRecord): Promise<void> =>
  setItemAsync(RECORD_ITEM, JSON.stringify(record));

const sealedKeyPath = (userId: string, keyId: string) =>
  `${userId}/rk-${keyId}.json`;

async function storeSealedKey(
  { userId, keyId, code }: RecoveryRecord,
  key: Uint8Array,
): Promise<void> {
  const bare = normalizeRecoveryCode(code);
  const sealed = await sealBackupKey(key, { userId, keyId }, bare);
  const uri = `${BACKUP_FOLDER}rk-${keyId}.json`;
  try {
    await files.writeAsync(uri, sealed);
    await storeBackupObject(sealedKeyPath(userId, keyId), uri);
  } catch (cause) {
    const reason = serverReason(cause);
    throw new Error(t('backupFailure', 'keyNotSaved', { reason }), { cause });
  } finally {
    await files.removeAsync(uri);
  }
}

async function makeRecovery(userId: string): Promise<RecoveryRecord> {
  await sodium.ready;
  const key = sodium.randomBytes(KEY_BYTES);
  const keyId = Array.from(sodium.randomBytes(KEY_ID_BYTES), (byte) =>
    byte.toString(16).padStart(2, '0'),
  ).join('');
  const record = {
    userId,
    keyId,
    key: sodium.toBase64(key),
    code: newRecoveryCode(),
  };
  await storeSealedKey(record, key);
  key.fill(0);
  requireStill(userId);
  // First, or an end between the two leaves a code that nobody is told of.
  await setItemAsync(UNSEEN_ITEM, '1');
  await saveRecovery(record);
  return record;
}

const making = shared<RecoveryRecord>();

/** The account's own; made by whoever needs it first. */
export const requireRecovery = (userId: string): Promise<RecoveryRecord> =>
  making(
    userId,
    async () => (await readRecovery(userId)) ?? makeRecovery(userId),
  );

async function fetchSealedKey(userId: string, keyId: string): Promise<string> {
  const uri = `${BACKUP_FOLDER}rk-${keyId}.json`;
  try {
    await fetchBackupObject(sealedKeyPath(userId, keyId), uri);
    return await files.readTextAsync(uri);
  } catch (cause) {
    if (cause instanceof FileGoneError)
      throw new Error(t('backupFailure', 'keyMissing'), { cause });
    const reason = serverReason(cause);
    throw new Error(t('backupFailure', 'notDownloaded', { reason }), { cause });
  } finally {
    await files.removeAsync(uri);
  }
}

/** The key that was sealed with the typed code. */
export async function openRecovery(
  userId: string,
  keyId: string,
  typed: string,
): Promise<RecoveryRecord> {
  const sealed = await fetchSealedKey(userId, keyId);
  const bare = normalizeRecoveryCode(typed);
  const key = await openBackupKey(sealed, { userId, keyId }, bare).catch(
    (cause: unknown) => {
      throw new Error(t('backupFailure', 'otherKey'), { cause });
    },
  );
  if (!key) throw new Error(t('backupFailure', 'wrongCode'));
  const code = formatRecoveryCode(bare);
  return { userId, keyId, key: sodium.toBase64(key), code };
}
