import { sodium } from '../platform/sodium';
import { fileCipherAside } from './fileCipherAside';
import { bindingOf } from './formats';
import { newNonce } from './newNonce';

const FORMAT = 'wendral-backup-key';
const VERSION = 1;
const SALT_BYTES = 16;

type Owner = { userId: string; keyId: string };

const bindingFor = ({ userId, keyId }: Owner) =>
  bindingOf('backupKey', VERSION, userId, keyId);

/** The key of an account's backups, for the server to keep: only the code opens it. */
export async function sealBackupKey(
  key: Uint8Array,
  { userId, keyId }: Owner,
  code: string,
): Promise<string> {
  await sodium.ready;
  const salt = sodium.randomBytes(SALT_BYTES);
  const nonce = newNonce();
  const lock = await fileCipherAside.passwordKey(code, salt);
  const binding = bindingFor({ userId, keyId });
  const sealed = sodium.aeadEncrypt(key, binding, nonce, lock);
  lock.fill(0);
  return JSON.stringify({
    format: FORMAT,
    version: VERSION,
    userId,
    keyId,
    salt: sodium.toBase64(salt),
    nonce: sodium.toBase64(nonce),
    ciphertext: sodium.toBase64(sealed),
  });
}

/** Null when the code is wrong. Fails for a text that isn't the key of that name. */
export async function openBackupKey(
  text: string,
  { userId, keyId }: Owner,
  code: string,
): Promise<Uint8Array | null> {
  await sodium.ready;
  const stored = JSON.parse(text) as Record<string, string>;
  if (stored.userId !== userId || stored.keyId !== keyId)
    throw new Error('This is the key of other backups');
  const bytesOf = (field = '') => sodium.fromBase64(field);
  const sealed = bytesOf(stored.ciphertext);
  const nonce = bytesOf(stored.nonce);
  const salt = bytesOf(stored.salt);
  const lock = await fileCipherAside.passwordKey(code, salt);
  try {
    return sodium.aeadDecrypt(
      sealed,
      bindingFor({ userId, keyId }),
      nonce,
      lock,
    );
  } catch {
    return null;
  } finally {
    lock.fill(0);
  }
}
