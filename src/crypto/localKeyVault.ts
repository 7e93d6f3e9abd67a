import {
  listSessionKeys,
  replaceSessionKey,
  type StoredKey,
} from '../database/dao/sessionKeysDao';
import { sodium } from '../platform/sodium';
import { getItemAsync, setItemAsync } from '../services/accountSecureStore';
import { keptUntilSignOut } from '../services/keptUntilSignOut';
import { bindingOf, SEALED_LOCAL_KEY_PREFIX } from './formats';
import { newNonce } from './newNonce';

const VAULT_ITEM = 'ovu_local_key_vault_v1';
const KEY_BYTES = 32;

function readVaultKey(text: string): Uint8Array {
  const key = sodium.fromBase64(text);
  if (key.length !== KEY_BYTES) throw new Error('Invalid vault key');
  return key;
}

async function loadVaultKey(): Promise<Uint8Array> {
  const stored = await getItemAsync(VAULT_ITEM);
  if (stored !== null) return readVaultKey(stored);
  const made = sodium.randomBytes(KEY_BYTES);
  await setItemAsync(VAULT_ITEM, sodium.toBase64(made));
  return made;
}

/**
 * Chat keys stand in the database sealed with one key of the account, the vault
 * key, which only the phone's secure store has.
 */
const vaultKey = keptUntilSignOut(loadVaultKey);

/** A sealed key opens only in its own row. */
const rowBinding = (conversationId: string, epoch: number) =>
  bindingOf('localKey', conversationId, epoch);

export const isSealedLocalKey = (stored: string) =>
  stored.startsWith(SEALED_LOCAL_KEY_PREFIX);

export async function sealLocalKey(
  conversationId: string,
  epoch: number,
  key: Uint8Array,
): Promise<string> {
  await sodium.ready;
  const vault = await vaultKey.get();
  const nonce = newNonce();
  const bound = rowBinding(conversationId, epoch);
  const sealed = sodium.aeadEncrypt(key, bound, nonce, vault);
  const parts = [nonce, sealed].map((part) => sodium.toBase64(part));
  return SEALED_LOCAL_KEY_PREFIX + parts.join('.');
}

function open(
  vault: Uint8Array,
  conversationId: string,
  epoch: number,
  stored: string,
): Uint8Array {
  if (!isSealedLocalKey(stored)) return sodium.fromBase64(stored);
  const [nonce = '', sealed = ''] = stored
    .slice(SEALED_LOCAL_KEY_PREFIX.length)
    .split('.');
  return sodium.aeadDecrypt(
    sodium.fromBase64(sealed),
    rowBinding(conversationId, epoch),
    sodium.fromBase64(nonce),
    vault,
  );
}

/**
 * Null for a key that is malformed or sealed with another vault key: it is as
 * good as missing. Fails while the vault key can't be read, which is no reason
 * to believe that anything is lost.
 */
export async function openLocalKey(
  conversationId: string,
  epoch: number,
  stored: string,
): Promise<Uint8Array | null> {
  const vault = await vaultKey.get();
  try {
    const key = open(vault, conversationId, epoch, stored);
    if (key.length === KEY_BYTES) return key;
  } catch {
    // Said below.
  }
  console.warn(
    `[Crypto] Could not open a stored key for ${conversationId}:${epoch}`,
  );
  return null;
}

/** Seals what an older release stored in the clear. Returns how many rows. */
export async function sealLocalKeysAtRest(): Promise<number> {
  let sealed = 0;
  for (const row of await listSessionKeys()) {
    if (isSealedLocalKey(row.stored)) continue;
    const { conversationId, epoch, stored } = row;
    const key = await openLocalKey(conversationId, epoch, stored);
    if (!key) continue;
    const replacement = await sealLocalKey(conversationId, epoch, key);
    if (await replaceSessionKey(row, replacement)) sealed += 1;
  }
  return sealed;
}

/** For a backup; null when this account has sealed nothing yet. */
export const exportVaultKey = () => getItemAsync(VAULT_ITEM);

/**
 * Of a database that was sealed with another vault key, in the form that this phone
 * opens. Null for a key that doesn't open.
 */
export async function resealLocalKey(
  { conversationId, epoch, stored }: StoredKey,
  former: Uint8Array | null,
): Promise<string | null> {
  let key: Uint8Array;
  try {
    // What an older release stored in the clear needs none.
    key = open(former ?? new Uint8Array(), conversationId, epoch, stored);
  } catch {
    return null;
  }
  return key.length === KEY_BYTES
    ? sealLocalKey(conversationId, epoch, key)
    : null;
}
