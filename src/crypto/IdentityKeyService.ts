import { sodium } from '../platform/sodium';
import type { KeyPair } from '../platform/sodium.types';
import {
  deleteItemAsync,
  getItemAsync,
  setItemAsync,
} from '../services/accountSecureStore';
import { keptUntilSignOut } from '../services/keptUntilSignOut';
import { supabase } from '../services/supabase';
import { getCurrentDeviceId } from './deviceService';
import { kxBindingMessage } from './keyBinding';

type Items = {
  publicItem: 'ovu_identity_signing_pub' | 'ovu_identity_kx_pub';
  privateItem: 'ovu_identity_signing_priv' | 'ovu_identity_kx_priv';
  privateBytes: number;
  make: () => KeyPair;
};

const PUBLIC_BYTES = 32;
const SIGNING: Items = {
  publicItem: 'ovu_identity_signing_pub',
  privateItem: 'ovu_identity_signing_priv',
  privateBytes: 64,
  make: () => sodium.signKeyPair(),
};
const KEY_EXCHANGE: Items = {
  publicItem: 'ovu_identity_kx_pub',
  privateItem: 'ovu_identity_kx_priv',
  privateBytes: 32,
  make: () => sodium.boxKeyPair(),
};

async function readKey(
  item: Items['publicItem'] | Items['privateItem'],
  length: number,
): Promise<Uint8Array | null> {
  const stored = await getItemAsync(item);
  try {
    const key = stored === null ? null : sodium.fromBase64(stored);
    return key?.length === length ? key : null;
  } catch {
    return null;
  }
}

async function readPair(items: Items): Promise<KeyPair | null> {
  const publicKey = await readKey(items.publicItem, PUBLIC_BYTES);
  const privateKey = await readKey(items.privateItem, items.privateBytes);
  return publicKey && privateKey && { publicKey, privateKey };
}

/**
 * The public half is written last: without it, a pair that was cut short counts
 * as none, and never as one of which the halves don't belong together.
 */
async function makePair(items: Items): Promise<KeyPair> {
  const pair = items.make();
  await deleteItemAsync(items.publicItem);
  await setItemAsync(items.privateItem, sodium.toBase64(pair.privateKey));
  await setItemAsync(items.publicItem, sodium.toBase64(pair.publicKey));
  return pair;
}

/**
 * One pair to sign with, one for which others seal chat keys. The private halves
 * don't leave this module. While the secure store can't be read this fails; only
 * keys that are gone are made anew, both together.
 */
const identity = keptUntilSignOut(async () => {
  await sodium.ready;
  const signing = await readPair(SIGNING);
  const keyExchange = await readPair(KEY_EXCHANGE);
  if (signing && keyExchange) return { signing, keyExchange };
  return {
    signing: await makePair(SIGNING),
    keyExchange: await makePair(KEY_EXCHANGE),
  };
});

export type IdentityPublicKeys = {
  signingPublicKey: string;
  kxPublicKey: string;
};

export const IdentityKeyService = {
  async getOrGenerateKeys(): Promise<IdentityPublicKeys> {
    const { signing, keyExchange } = await identity.get();
    return {
      signingPublicKey: sodium.toBase64(signing.publicKey),
      kxPublicKey: sodium.toBase64(keyExchange.publicKey),
    };
  },

  /** Tells the server, and so all who will hand this device a chat key. */
  async syncWithBackend(): Promise<void> {
    const deviceId = await getCurrentDeviceId();
    const keys = await IdentityKeyService.getOrGenerateKeys();
    const { signingPublicKey, kxPublicKey } = keys;
    const { error } = await supabase.rpc('register_device_identity_keys', {
      target_device: deviceId,
      signing_public_key: signingPublicKey,
      kx_public_key: kxPublicKey,
      kx_signature: await IdentityKeyService.signDetached(
        kxBindingMessage(deviceId, kxPublicKey),
      ),
    });
    if (!error) return;
    console.warn('[Crypto] Failed to register identity keys:', error.message);
    throw new Error('Could not register cryptographic identity.', {
      cause: error,
    });
  },

  async signDetached(message: string): Promise<string> {
    const { signing } = await identity.get();
    return sodium.toBase64(sodium.signDetached(message, signing.privateKey));
  },

  /** Null for a box that was sealed for other keys, or changed. */
  async openSealedBox(sealed: string): Promise<Uint8Array | null> {
    const { keyExchange } = await identity.get();
    try {
      return sodium.boxSealOpen(sodium.fromBase64(sealed), keyExchange);
    } catch {
      return null;
    }
  },
};
