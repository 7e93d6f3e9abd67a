import { sodium } from '../platform/sodium';
import {
  bindingOf,
  CHUNK_BASE_NONCE_BYTES,
  CHUNK_PLAIN_BYTES,
  CHUNK_TAG_BYTES,
  chunkNonce,
} from './formats';

export { CHUNK_PLAIN_BYTES } from './formats';
export const NONCE_BYTES = CHUNK_BASE_NONCE_BYTES;

/**
 * A chunk is in memory whole, sealed and open, and its size comes with the
 * attachment: a sender could name any.
 */
const LARGEST_CHUNK_BYTES = 4 * CHUNK_PLAIN_BYTES;

const additionalData = bindingOf('chunk');

/** Of any length. What a piece holds may be gone when the next is asked for. */
export type Pieces = AsyncIterable<Uint8Array>;
/** The bytes may be gone once it has settled. */
export type Write = (bytes: Uint8Array) => void | Promise<void>;

/** Also nothing has a chunk, an empty one, so that nobody can make it up. */
export const chunkCount = (bytes: number, chunkBytes = CHUNK_PLAIN_BYTES) =>
  Math.max(1, Math.ceil(bytes / chunkBytes));

export const encryptChunk = (
  key: Uint8Array,
  baseNonce: Uint8Array,
  index: number,
  isLast: boolean,
  plain: Uint8Array,
  room?: Uint8Array,
): Uint8Array =>
  sodium.aeadEncrypt(
    plain,
    additionalData,
    chunkNonce(baseNonce, index, isLast),
    key,
    room,
  );

const decryptChunk: typeof encryptChunk = (
  key,
  baseNonce,
  index,
  isLast,
  sealed,
  room,
) =>
  sodium.aeadDecrypt(
    sealed,
    additionalData,
    chunkNonce(baseNonce, index, isLast),
    key,
    room,
  );

/** Blocks of one size; the last may be shorter, or empty. */
export async function* blocksOf(pieces: Pieces, blockBytes: number): Pieces {
  const block = new Uint8Array(blockBytes);
  let filled = 0;
  let isFirst = true;
  for await (const piece of pieces) {
    if (filled === 0 && piece.length === blockBytes) {
      yield piece; // as files are read: nothing to regroup
      isFirst = false;
      continue;
    }
    for (let at = 0; at < piece.length;) {
      const part = piece.subarray(at, at + blockBytes - filled);
      block.set(part, filled);
      filled += part.length;
      at += part.length;
      if (filled < blockBytes) continue;
      yield block;
      filled = 0;
      isFirst = false;
    }
  }
  if (filled > 0 || isFirst) yield block.subarray(0, filled);
}

type Stream = {
  bytes: number;
  pieces: Pieces;
  blockBytes: number;
  /** The block with which the pieces begin, and the one before which to stop. */
  first?: number;
  end?: number;
};

/** Seals or opens a stream of known length, block by block. */
async function turn(
  turnChunk: typeof encryptChunk,
  key: Uint8Array,
  baseNonce: Uint8Array,
  { bytes, pieces, blockBytes, first = 0, end = Infinity }: Stream,
  write: Write,
): Promise<void> {
  const last = chunkCount(bytes, blockBytes) - 1;
  const room = new Uint8Array(blockBytes + CHUNK_TAG_BYTES);
  let index = first;
  let seen = first * blockBytes;
  for await (const block of blocksOf(pieces, blockBytes)) {
    const isLast = index === last;
    await write(turnChunk(key, baseNonce, index, isLast, block, room));
    index += 1;
    seen += block.length;
    // Only behind the last one something could be left over.
    if (index === end && !isLast) return;
  }
  if (seen !== bytes) throw new Error('The file is not as long as it was');
}

function checkChunkBytes(chunkBytes: number): void {
  const fits = chunkBytes >= 1 && chunkBytes <= LARGEST_CHUNK_BYTES;
  if (!fits || !Number.isInteger(chunkBytes))
    throw new Error('Invalid chunk size');
}

/** Of a sealed file: from this byte on, up to the other one. */
export type SealedPart = { from: number; to: number };
const ALL: SealedPart = { from: 0, to: Infinity };

export const sealedSize = (plainBytes: number, chunkBytes: number): number =>
  plainBytes + chunkCount(plainBytes, chunkBytes) * CHUNK_TAG_BYTES;

const chunkAt = (sealedByte: number, chunkBytes: number) =>
  Math.floor(sealedByte / (chunkBytes + CHUNK_TAG_BYTES));

/** Where in the readable file the pieces for a part begin. */
export const plainStartOf = ({ from }: SealedPart, chunkBytes: number) =>
  chunkAt(from, chunkBytes) * chunkBytes;

/**
 * With `part` only these bytes of the whole are made, the same each time. The
 * pieces then begin at `plainStartOf` it.
 */
export async function encryptStream(
  key: Uint8Array,
  baseNonce: Uint8Array,
  plainBytes: number,
  pieces: Pieces,
  write: Write,
  chunkBytes = CHUNK_PLAIN_BYTES,
  part = ALL,
): Promise<void> {
  checkChunkBytes(chunkBytes);
  const first = chunkAt(part.from, chunkBytes);
  const stream = {
    bytes: plainBytes,
    pieces,
    blockBytes: chunkBytes,
    first,
    end: chunkAt(part.to - 1, chunkBytes) + 1,
  };
  let at = first * (chunkBytes + CHUNK_TAG_BYTES);
  await turn(encryptChunk, key, baseNonce, stream, (sealed) => {
    const begin = Math.max(0, part.from - at);
    const end = Math.min(sealed.length, part.to - at);
    at += sealed.length;
    return write(sealed.subarray(begin, end));
  });
}

/**
 * Fails when anything was changed, moved, left out or added. What it has
 * written by then is worth nothing.
 */
export async function decryptStream(
  key: Uint8Array,
  baseNonce: Uint8Array,
  sealedBytes: number,
  pieces: Pieces,
  write: Write,
  chunkBytes = CHUNK_PLAIN_BYTES,
): Promise<void> {
  checkChunkBytes(chunkBytes);
  const blockBytes = chunkBytes + CHUNK_TAG_BYTES;
  const stream = { bytes: sealedBytes, pieces, blockBytes };
  await turn(decryptChunk, key, baseNonce, stream, write);
}
