import { fileCipherAside } from '../../crypto/fileCipherAside';
import { bindingOf } from '../../crypto/formats';
import { newNonce } from '../../crypto/newNonce';
import { t } from '../../i18n';
import { FileGoneError } from '../../media/fetchFile';
import { files } from '../../platform/files';
import { sodium } from '../../platform/sodium';
import { getItemAsync, setItemAsync } from '../../services/accountSecureStore';
import { BACKUP_FOLDER } from '../../services/backupFolder';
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
const FORMAT = 'wendral-backup-key';
const VERSION = 1;
const KEY_BYTES = 32;
const KEY_ID_BYTES = 8;
const SALT_BYTES = 16;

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

const bindingFor = (userId: string, keyId: string) =>
  bindingOf('backupKey', VERSION, userId, keyId);

const codeKey = (code: string, salt: Uint8Array): Promise<Uint8Array> =>
  fileCipherAside.passwordKey(normalizeRecoveryCode(code), salt);

async function storeSealedKey(
  { userId, keyId, code }: RecoveryRecord,
  key: Uint8Array,
): Promise<void> {
  const salt = sodium.randomBytes(SALT_BYTES);
  const nonce = newNonce();
  const lock = await codeKey(code, salt);
  const binding = bindingFor(userId, keyId);
  const sealed = sodium.aeadEncrypt(key, binding, nonce, lock);
  lock.fill(0);
  const uri = `${BACKUP_FOLDER}rk-${keyId}.json`;
  const content = JSON.stringify({
    format: FORMAT,
    version: VERSION,
    userId,
    keyId,
    salt: sodium.toBase64(salt),
    nonce: sodium.toBase64(nonce),
    ciphertext: sodium.toBase64(sealed),
  });
  try {
    await files.writeAsync(uri, content);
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

/** Opens the key that was sealed with the typed code. */
export async function openRecovery(
  userId: string,
  keyId: string,
  typed: string,
): Promise<RecoveryRecord> {
  const uri = `${BACKUP_FOLDER}rk-${keyId}.json`;
  let stored: Record<string, unknown>;
  try {
    await fetchBackupObject(sealedKeyPath(userId, keyId), uri);
    stored = parse(await files.readTextAsync(uri));
  } catch (cause) {
    if (cause instanceof FileGoneError)
      throw new Error(t('backupFailure', 'keyMissing'), { cause });
    const reason = serverReason(cause);
    throw new Error(t('backupFailure', 'notDownloaded', { reason }), { cause });
  } finally {
    await files.removeAsync(uri);
  }
  if (stored.userId !== userId || stored.keyId !== keyId)
    throw new Error(t('backupFailure', 'otherKey'));
  await sodium.ready;
  const bytesOf = (name: string) => sodium.fromBase64(String(stored[name]));
  const sealed = bytesOf('ciphertext');
  const nonce = bytesOf('nonce');
  const lock = await codeKey(typed, bytesOf('salt'));
  try {
    const binding = bindingFor(userId, keyId);
    const key = sodium.aeadDecrypt(sealed, binding, nonce, lock);
    const code = formatRecoveryCode(normalizeRecoveryCode(typed));
    return { userId, keyId, key: sodium.toBase64(key), code };
  } catch (cause) {
    throw new Error(t('backupFailure', 'wrongCode'), { cause });
  } finally {
    lock.fill(0);
  }
}
