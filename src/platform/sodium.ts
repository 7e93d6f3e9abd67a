import binding, { base64_variants } from 'react-native-libsodium';

import type { Sodium } from './sodium.types';

/**
 * The binding offers every call of the interface, and hands it to the same C
 * functions as the browser's build. Three things it leaves to its caller:
 * additional data must be text; Ed25519 keys and signatures are not measured;
 * and a cipher text shorter than its own overhead makes it ask for a negative
 * amount of memory. So lengths are checked here, before it is called.
 */
const KEY_BYTES = 32;
const NONCE_BYTES = 24;
const TAG_BYTES = 16;
const BOX_OVERHEAD = 48;
const SIGNATURE_BYTES = 64;
const SIGN_PUBLIC_BYTES = 32;
const SIGN_PRIVATE_BYTES = 64;
const HASH_BYTES = 32;

function measure(bytes: Uint8Array, expected: number, name: string): void {
  if (bytes.length !== expected) throw new Error(`Invalid ${name} length`);
}

function atLeast(bytes: Uint8Array, least: number): void {
  if (bytes.length < least) throw new Error('Too short');
}

const encrypt = (
  message: string | Uint8Array,
  additionalData: string,
  nonce: Uint8Array,
  key: Uint8Array,
) =>
  binding.crypto_aead_xchacha20poly1305_ietf_encrypt(
    message,
    additionalData,
    null,
    nonce,
    key,
  );

function decrypt(
  sealed: Uint8Array,
  additionalData: string,
  nonce: Uint8Array,
  key: Uint8Array,
): Uint8Array {
  atLeast(sealed, TAG_BYTES);
  return binding.crypto_aead_xchacha20poly1305_ietf_decrypt(
    null,
    sealed,
    additionalData,
    nonce,
    key,
  );
}

// A text may begin with a byte order mark of its own.
const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });

export const sodium: Sodium = {
  ready: binding.ready,
  randomBytes: (count) => binding.randombytes_buf(count),

  // The binding always makes memory of its own for a result.
  aeadEncrypt: encrypt,
  aeadDecrypt: decrypt,
  aeadEncryptText(text, additionalData, nonce, key) {
    const sealed = encrypt(text, additionalData, nonce, key);
    const body = new Uint8Array(nonce.length + sealed.length);
    body.set(nonce);
    body.set(sealed, nonce.length);
    return binding.to_base64(body);
  },
  aeadDecryptText(sealed, additionalData, key) {
    const body = binding.from_base64(sealed);
    atLeast(body, NONCE_BYTES);
    const nonce = body.subarray(0, NONCE_BYTES);
    const message = body.subarray(NONCE_BYTES);
    return decoder.decode(decrypt(message, additionalData, nonce, key));
  },

  boxKeyPair: () => binding.crypto_box_keypair(),
  boxSeal: (message, publicKey) => binding.crypto_box_seal(message, publicKey),
  boxSealOpen(sealed, { publicKey, privateKey }) {
    atLeast(sealed, BOX_OVERHEAD);
    return binding.crypto_box_seal_open(sealed, publicKey, privateKey);
  },

  signKeyPair: () => binding.crypto_sign_keypair(),
  signDetached(message, privateKey) {
    measure(privateKey, SIGN_PRIVATE_BYTES, 'private key');
    return binding.crypto_sign_detached(message, privateKey);
  },
  signVerifyDetached(signature, message, publicKey) {
    measure(signature, SIGNATURE_BYTES, 'signature');
    measure(publicKey, SIGN_PUBLIC_BYTES, 'public key');
    return binding.crypto_sign_verify_detached(signature, message, publicKey);
  },

  hash: (text) => binding.crypto_generichash(HASH_BYTES, text, null),
  passwordKey: (password, salt) =>
    binding.crypto_pwhash(
      KEY_BYTES,
      password,
      salt,
      binding.crypto_pwhash_OPSLIMIT_INTERACTIVE,
      binding.crypto_pwhash_MEMLIMIT_INTERACTIVE,
      binding.crypto_pwhash_ALG_ARGON2ID13,
    ),

  toBase64: (bytes) => binding.to_base64(bytes),
  fromBase64: (text) => binding.from_base64(text),
  toStandardBase64: (bytes) =>
    binding.to_base64(bytes, base64_variants.ORIGINAL),
  fromStandardBase64: (text) =>
    binding.from_base64(text, base64_variants.ORIGINAL),
};
