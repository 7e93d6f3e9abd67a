import wrapper from 'libsodium-wrappers-sumo';

import {
  decodeBase64,
  decodeBase64Into,
  decodedLength,
  encodeBase64,
  fromStandardForm,
  toStandardForm,
} from './base64.web';
import { randomBytes } from './randomBytes.web';
import type { Sodium } from './sodium.types';

export { ready as libraryReady } from 'libsodium-wrappers-sumo';

const KEY_BYTES = 32;
const NONCE_BYTES = 24;
const TAG_BYTES = 16;
const HASH_BYTES = 32;
/** The most that one unit of a JavaScript text becomes in UTF-8. */
const UTF8_BYTES = 3;

/**
 * libsodium as compiled from C. Its memory is one array, in which addresses are
 * indexes. Lengths of 64 bits come in two halves, of which the higher is 0.
 */
type CLibrary = {
  readonly HEAPU8: Uint8Array;
  _malloc(bytes: number): number;
  _free(address: number): void;
  _crypto_aead_xchacha20poly1305_ietf_encrypt(
    sealed: number,
    sealedLengthTo: 0,
    message: number,
    messageLength: number,
    messageLengthHigh: 0,
    data: number,
    dataLength: number,
    dataLengthHigh: 0,
    secretNonce: 0,
    nonce: number,
    key: number,
  ): number;
  _crypto_aead_xchacha20poly1305_ietf_decrypt(
    message: number,
    messageLengthTo: 0,
    secretNonce: 0,
    sealed: number,
    sealedLength: number,
    sealedLengthHigh: 0,
    data: number,
    dataLength: number,
    dataLengthHigh: 0,
    nonce: number,
    key: number,
  ): number;
};

// The type declarations leave the compiled part out. It is there once ready.
const compiled = wrapper as unknown as { libsodium: CLibrary };

const encoder = new TextEncoder();
// A text may begin with a byte order mark of its own.
const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });

/** A piece of the library's memory, with everything for one call. */
type Workplace = {
  memory: Uint8Array;
  keyAt: number;
  /** The message follows its nonce, as it does in a sealed text. */
  nonceAt: number;
  messageAt: number;
  dataAt: number;
  dataLength: number;
};

/**
 * The wrapper's own calls copy each argument into memory of its own and the
 * result out again, which takes longer than to seal a text. Here it is written
 * in place, and wiped afterwards.
 */
function work<T>(
  messageRoom: number,
  additionalData: string,
  key: Uint8Array,
  job: (place: Workplace) => T,
): T {
  if (key.length !== KEY_BYTES) throw new Error('Invalid key length');
  const dataRoom = additionalData.length * UTF8_BYTES;
  const size = KEY_BYTES + NONCE_BYTES + messageRoom + dataRoom;
  const keyAt = compiled.libsodium._malloc(size);
  if (keyAt === 0) throw new Error('Out of memory');
  // Read after the allocation, which may have moved it.
  const memory = compiled.libsodium.HEAPU8;
  try {
    const nonceAt = keyAt + KEY_BYTES;
    const messageAt = nonceAt + NONCE_BYTES;
    const dataAt = messageAt + messageRoom;
    memory.set(key, keyAt);
    const { written: dataLength } = encoder.encodeInto(
      additionalData,
      memory.subarray(dataAt, dataAt + dataRoom),
    );
    return job({ memory, keyAt, nonceAt, messageAt, dataAt, dataLength });
  } finally {
    memory.fill(0, keyAt, keyAt + size);
    compiled.libsodium._free(keyAt);
  }
}

function setNonce({ memory, nonceAt }: Workplace, nonce: Uint8Array): void {
  if (nonce.length !== NONCE_BYTES) throw new Error('Invalid nonce length');
  memory.set(nonce, nonceAt);
}

/** Returns where the tag ends. */
function encryptInPlace(place: Workplace, length: number): number {
  const { keyAt, nonceAt, messageAt, dataAt, dataLength } = place;
  compiled.libsodium._crypto_aead_xchacha20poly1305_ietf_encrypt(
    messageAt,
    0,
    messageAt,
    length,
    0,
    dataAt,
    dataLength,
    0,
    0,
    nonceAt,
    keyAt,
  );
  return messageAt + length + TAG_BYTES;
}

/** Returns where the message ends. */
function decryptInPlace(place: Workplace, sealedLength: number): number {
  const { keyAt, nonceAt, messageAt, dataAt, dataLength } = place;
  const opened =
    sealedLength >= TAG_BYTES &&
    compiled.libsodium._crypto_aead_xchacha20poly1305_ietf_decrypt(
      messageAt,
      0,
      0,
      messageAt,
      sealedLength,
      0,
      dataAt,
      dataLength,
      0,
      nonceAt,
      keyAt,
    ) === 0;
  if (!opened) throw new Error('Does not open with this key');
  return messageAt + sealedLength - TAG_BYTES;
}

function take(
  { memory, messageAt }: Workplace,
  end: number,
  room?: Uint8Array,
): Uint8Array {
  if (!room) return memory.slice(messageAt, end);
  room.set(memory.subarray(messageAt, end));
  return room.subarray(0, end - messageAt);
}

function joined(first: Uint8Array, second: Uint8Array): Uint8Array {
  const both = new Uint8Array(first.length + second.length);
  both.set(first);
  both.set(second, first.length);
  return both;
}

/**
 * What crypto_box_seal does. That one asks the system for every four bytes of the
 * key that it uses once, which takes longer than all the rest.
 */
function boxSeal(message: Uint8Array, publicKey: Uint8Array): Uint8Array {
  const once = wrapper.crypto_box_seed_keypair(randomBytes(KEY_BYTES));
  const nonce = wrapper.crypto_generichash(
    NONCE_BYTES,
    joined(once.publicKey, publicKey),
    null,
  );
  const box = wrapper.crypto_box_easy(
    message,
    nonce,
    publicKey,
    once.privateKey,
  );
  once.privateKey.fill(0);
  return joined(once.publicKey, box);
}

/** The whole interface, by the library. */
export const library: Omit<Sodium, 'ready'> = {
  randomBytes,

  aeadEncrypt: (message, additionalData, nonce, key, room) =>
    work(message.length + TAG_BYTES, additionalData, key, (place) => {
      setNonce(place, nonce);
      place.memory.set(message, place.messageAt);
      const end = encryptInPlace(place, message.length);
      return take(place, end, room);
    }),
  aeadDecrypt: (sealed, additionalData, nonce, key, room) =>
    work(sealed.length, additionalData, key, (place) => {
      setNonce(place, nonce);
      place.memory.set(sealed, place.messageAt);
      const end = decryptInPlace(place, sealed.length);
      return take(place, end, room);
    }),
  aeadEncryptText: (text, additionalData, nonce, key) =>
    work(text.length * UTF8_BYTES + TAG_BYTES, additionalData, key, (place) => {
      const { memory, nonceAt, messageAt, dataAt } = place;
      setNonce(place, nonce);
      const { written } = encoder.encodeInto(
        text,
        memory.subarray(messageAt, dataAt),
      );
      return encodeBase64(memory, nonceAt, encryptInPlace(place, written));
    }),
  aeadDecryptText(sealed, additionalData, key) {
    const messageLength = decodedLength(sealed) - NONCE_BYTES;
    if (messageLength < TAG_BYTES) throw new Error('Too short');
    return work(messageLength, additionalData, key, (place) => {
      const { memory, nonceAt, messageAt } = place;
      decodeBase64Into(sealed, memory, nonceAt);
      const end = decryptInPlace(place, messageLength);
      return decoder.decode(memory.subarray(messageAt, end));
    });
  },

  boxKeyPair: () => wrapper.crypto_box_keypair(),
  boxSeal,
  boxSealOpen: (sealed, { publicKey, privateKey }) =>
    wrapper.crypto_box_seal_open(sealed, publicKey, privateKey),

  signKeyPair: () => wrapper.crypto_sign_keypair(),
  signDetached: (message, privateKey) =>
    wrapper.crypto_sign_detached(message, privateKey),
  signVerifyDetached: (signature, message, publicKey) =>
    wrapper.crypto_sign_verify_detached(signature, message, publicKey),

  hash: (text) => wrapper.crypto_generichash(HASH_BYTES, text, null),
  passwordKey: (password, salt) =>
    wrapper.crypto_pwhash(
      KEY_BYTES,
      password,
      salt,
      wrapper.crypto_pwhash_OPSLIMIT_INTERACTIVE,
      wrapper.crypto_pwhash_MEMLIMIT_INTERACTIVE,
      wrapper.crypto_pwhash_ALG_ARGON2ID13,
    ),

  toBase64: encodeBase64,
  fromBase64: decodeBase64,
  toStandardBase64: (bytes) => toStandardForm(encodeBase64(bytes)),
  fromStandardBase64: (text) => decodeBase64(fromStandardForm(text)),
};
