import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';

import {
  decodeBase64,
  encodeBase64,
  fromStandardForm,
  toStandardForm,
} from './base64.web';
import { randomBytes } from './randomBytes.web';
import type { Sodium } from './sodium.types';

const NONCE_BYTES = 24;

const encoder = new TextEncoder();
// A text may begin with a byte order mark of its own.
const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });

const open: Sodium['aeadDecrypt'] = (sealed, additionalData, nonce, key) =>
  xchacha20poly1305(key, nonce, encoder.encode(additionalData)).decrypt(sealed);

function notYet(): never {
  throw new Error('libsodium is not ready');
}

let loading: Promise<void> | null = null;

async function load(): Promise<void> {
  const { library, libraryReady } = await import('./libsodium.web');
  await libraryReady;
  Object.assign(sodium, library);
}

/**
 * The library is as large as all that the first screen needs. Until somebody has
 * asked for it, a small cipher opens what this phone holds, and the library's own
 * calls take its place afterwards.
 */
export const sodium: Sodium = {
  get ready() {
    loading ??= load().catch((error: unknown) => {
      loading = null;
      throw error;
    });
    return loading;
  },
  randomBytes,

  aeadEncrypt: notYet,
  aeadDecrypt: open,
  aeadEncryptText: notYet,
  aeadDecryptText(sealed, additionalData, key) {
    const body = decodeBase64(sealed);
    const nonce = body.subarray(0, NONCE_BYTES);
    const message = body.subarray(NONCE_BYTES);
    return decoder.decode(open(message, additionalData, nonce, key));
  },

  boxKeyPair: notYet,
  boxSeal: notYet,
  boxSealOpen: notYet,

  signKeyPair: notYet,
  signDetached: notYet,
  signVerifyDetached: notYet,

  hash: notYet,
  passwordKey: notYet,

  toBase64: encodeBase64,
  fromBase64: decodeBase64,
  toStandardBase64: (bytes) => toStandardForm(encodeBase64(bytes)),
  fromStandardBase64: (text) => decodeBase64(fromStandardForm(text)),
};
