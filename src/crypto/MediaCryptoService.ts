import { sodium } from '../platform/sodium';
import { getSessionKey } from './chatKeys';
import { fileCipherAside } from './fileCipherAside';
import { newNonce } from './newNonce';

/** Nothing of an encrypted chat goes up readable because a key is missing. */
export async function requireKey(
  conversationId: string,
  epoch: number,
): Promise<Uint8Array> {
  const key = await getSessionKey(conversationId, epoch);
  if (!key)
    throw new Error(
      'No session key for this epoch; refusing to upload media unencrypted.',
    );
  return key;
}

/** Files in one piece, with the nonce kept beside them. */
export const MediaCryptoService = {
  /**
   * With the nonce that it had, a file gives the same bytes again: never use that
   * for another.
   */
  async encrypt(
    conversationId: string,
    epoch: number,
    bytes: Uint8Array,
    knownNonce?: string,
  ): Promise<{ ciphertext: Uint8Array; nonceBase64: string }> {
    const key = await requireKey(conversationId, epoch);
    const nonce = knownNonce ? sodium.fromBase64(knownNonce) : newNonce();
    return {
      ciphertext: await fileCipherAside.sealBytes(bytes, { key, nonce }),
      nonceBase64: sodium.toBase64(nonce),
    };
  },

  /** Null while the key is missing, and for a file that was changed. */
  async decrypt(
    conversationId: string,
    epoch: number,
    sealed: Uint8Array,
    nonceBase64: string,
  ): Promise<Uint8Array | null> {
    const key = await getSessionKey(conversationId, epoch);
    if (!key) return null;
    try {
      const nonce = sodium.fromBase64(nonceBase64);
      return await fileCipherAside.openBytes(sealed, { key, nonce });
    } catch (error) {
      console.warn('[MediaCrypto] Decryption failed:', error);
      return null;
    }
  },
};
