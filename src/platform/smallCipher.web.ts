/**
 * Opens XChaCha20-Poly1305 boxes with nothing but typed arrays and bigints. A key stream is
 * derived from the key and nonce: its block 0 supplies the Poly1305 key, and the blocks from 1 on
 * are laid over the message. The tag is compared before a single byte is decrypted, so a wrong key
 * or changed data ends in an error and never in a damaged text.
 */
const KEY_BYTES = 32;
const NONCE_BYTES = 24;
const BLOCK_BYTES = 64;
const TAG_BYTES = 16;

/** "expand 32-byte k" */
const CONSTANTS = [0x61707865, 0x3320646e, 0x79622d32, 0x6b206574];

const PRIME = (1n << 130n) - 5n;
const CLAMP = 0x0ffffffc0ffffffc0ffffffc0fffffffn;
const FULL_BLOCK = 1n << 128n;

const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) =>
  new DataView(buffer, byteOffset, byteLength);

function wordsOf(bytes: Uint8Array): number[] {
  const view = viewOf(bytes);
  return Array.from({ length: bytes.length / 4 }, (_, index) =>
    view.getUint32(index * 4, true),
  );
}

const turned = (word: number, bits: number) =>
  (word << bits) | (word >>> (32 - bits));

function quarter(
  words: Uint32Array,
  a: number,
  b: number,
  c: number,
  d: number,
): void {
  // The sums rely on Uint32Array to wrap at 2^32; in plain numbers the carry would stay.
  words[a]! += words[b]!;
  words[d] = turned(words[d]! ^ words[a]!, 16);
  words[c]! += words[d]!;
  words[b] = turned(words[b]! ^ words[c]!, 12);
  words[a]! += words[b]!;
  words[d] = turned(words[d]! ^ words[a]!, 8);
  words[c]! += words[d]!;
  words[b] = turned(words[b]! ^ words[c]!, 7);
}

/** The twenty rounds of ChaCha: columns of the state, then its diagonals. */
function mix(start: number[]): Uint32Array {
  const words = Uint32Array.from(start);
  for (let round = 0; round < 20; round += 2) {
    quarter(words, 0, 4, 8, 12);
    quarter(words, 1, 5, 9, 13);
    quarter(words, 2, 6, 10, 14);
    quarter(words, 3, 7, 11, 15);
    quarter(words, 0, 5, 10, 15);
    quarter(words, 1, 6, 11, 12);
    quarter(words, 2, 7, 8, 13);
    quarter(words, 3, 4, 9, 14);
  }
  return words;
}

/** Gives the blocks of the key stream by their number. */
function keyStream(key: Uint8Array, nonce: Uint8Array) {
  // The first 16 nonce bytes and the key give a key of their own (HChaCha20). Here the start is
  // not added back, and only words 0 to 3 and 12 to 15 are kept.
  const mixed = mix([
    ...CONSTANTS,
    ...wordsOf(key),
    ...wordsOf(nonce.subarray(0, 16)),
  ]);
  const inner = [...mixed.subarray(0, 4), ...mixed.subarray(12)];
  // The zero fills the first word of the 12-byte nonce; the last 8 bytes of the long nonce follow
  // it.
  const end = [0, ...wordsOf(nonce.subarray(16))];
  return (number: number): Uint8Array => {
    const start = [...CONSTANTS, ...inner, number, ...end];
    const block = new Uint8Array(BLOCK_BYTES);
    const view = viewOf(block);
    mix(start).forEach((word, index) =>
      view.setUint32(index * 4, word + start[index]!, true),
    );
    return block;
  };
}

function numberAt(view: DataView, at: number): bigint {
  return view.getBigUint64(at, true) | (view.getBigUint64(at + 8, true) << 64n);
}

/**
 * Rounds up to whole blocks of 16: 20 gives 32, 16 stays 16 and 0 stays 0.
 */
const padded = (length: number) => Math.ceil(length / TAG_BYTES) * TAG_BYTES;

/** Poly1305 of both, each filled up with zeros, and of their lengths. */
function tagOf(data: Uint8Array, sealed: Uint8Array, key: Uint8Array): bigint {
  const sealedAt = padded(data.length);
  const lengthsAt = sealedAt + padded(sealed.length);
  const all = new Uint8Array(lengthsAt + TAG_BYTES);
  all.set(data);
  all.set(sealed, sealedAt);
  const view = viewOf(all);
  // Each length has a field of 8 bytes, little-endian. Only the lower 4 are written, and the upper
  // ones stay zero.
  view.setUint32(lengthsAt, data.length, true);
  view.setUint32(lengthsAt + 8, sealed.length, true);

  const factor = numberAt(viewOf(key), 0) & CLAMP;
  let sum = 0n;
  // The padding makes every block a full one, so the bit above its 16 bytes is always 2^128.
  for (let at = 0; at < all.length; at += TAG_BYTES)
    sum = ((sum + numberAt(view, at) + FULL_BLOCK) * factor) % PRIME;
  return BigInt.asUintN(128, sum + numberAt(viewOf(key), TAG_BYTES));
}

/**
 * Opens what libsodium has sealed with XChaCha20-Poly1305. Only for short texts:
 * it is small, not quick.
 */
export function openSealed(
  sealed: Uint8Array,
  additionalData: Uint8Array,
  nonce: Uint8Array,
  key: Uint8Array,
): Uint8Array {
  if (key.length !== KEY_BYTES) throw new Error('Invalid key length');
  if (nonce.length !== NONCE_BYTES) throw new Error('Invalid nonce length');
  const length = sealed.length - TAG_BYTES;
  if (length < 0) throw new Error('Too short');
  const blockAt = keyStream(key, nonce);
  // A copy, because the loop below decrypts in place and the caller's bytes must stay as they are.
  const message = sealed.slice(0, length);
  const tag = numberAt(viewOf(sealed), length);
  if (tagOf(additionalData, message, blockAt(0)) !== tag)
    throw new Error('Does not open with this key');
  for (let at = 0; at < length; at += BLOCK_BYTES) {
    // A message of 100 bytes takes block 1 whole and the first 36 bytes of block 2.
    const block = blockAt(1 + at / BLOCK_BYTES);
    const end = Math.min(at + BLOCK_BYTES, length);
    for (let index = at; index < end; index += 1)
      message[index]! ^= block[index - at]!;
  }
  return message;
}
