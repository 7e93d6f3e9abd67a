import { files } from '../platform/files';
import { sodium } from '../platform/sodium';
import { getSessionKey } from './chatKeys';
import {
  CHUNK_PLAIN_BYTES,
  decryptStream,
  encryptStream,
  NONCE_BYTES,
  plainStartOf,
  type SealedPart,
  type Write,
} from './chunkedMedia';
import { CHUNK_TAG_BYTES } from './formats';
import { requireKey } from './MediaCryptoService';

async function sizeOf(uri: string): Promise<number> {
  const info = await files.infoAsync(uri);
  if (!info) throw new Error('The file is gone');
  return info.size;
}

/** A file that stands in its place is always whole. */
export async function writeWhole(
  uri: string,
  fill: (write: Write) => Promise<void>,
): Promise<void> {
  const unfinished = `${uri}.part`;
  try {
    const writer = await files.openWriterAsync(unfinished);
    try {
      await fill((bytes) => writer.write(bytes));
    } finally {
      await writer.close();
    }
    await files.moveAsync(unfinished, uri);
  } finally {
    await files.removeAsync(unfinished);
  }
}

/**
 * Returns the base nonce, which belongs to the file like the chunk size. With the
 * one that it had, a file gives the same bytes again: never use that for another.
 */
export async function encryptChunkedFile(
  from: string,
  to: string,
  conversationId: string,
  epoch: number,
  chunkBytes = CHUNK_PLAIN_BYTES,
  { nonce, part }: { nonce?: string; part?: SealedPart } = {},
): Promise<string> {
  const key = await requireKey(conversationId, epoch);
  const baseNonce = nonce
    ? sodium.fromBase64(nonce)
    : sodium.randomBytes(NONCE_BYTES);
  const size = await sizeOf(from);
  const start = part ? plainStartOf(part, chunkBytes) : 0;
  await writeWhole(to, (write) =>
    encryptStream(
      key,
      baseNonce,
      size,
      files.readPieces(from, chunkBytes, start),
      write,
      chunkBytes,
      part,
    ),
  );
  return sodium.toBase64(baseNonce);
}

/** Files that follow each other, as one. */
export async function* readJoined(uris: string[], pieceBytes: number) {
  for (const uri of uris) yield* files.readPieces(uri, pieceBytes);
}

/**
 * Opens a file that lies here in one part or several. False while the key is
 * missing, and for a file that was changed.
 */
export async function decryptChunkedFile(
  from: string[],
  to: string,
  conversationId: string,
  epoch: number,
  baseNonce: string,
  chunkBytes: number,
): Promise<boolean> {
  const key = await getSessionKey(conversationId, epoch);
  if (!key) return false;
  try {
    const sizes = await Promise.all(from.map(sizeOf));
    await writeWhole(to, (write) =>
      decryptStream(
        key,
        sodium.fromBase64(baseNonce),
        sizes.reduce((sum, size) => sum + size, 0),
        readJoined(from, chunkBytes + CHUNK_TAG_BYTES),
        write,
        chunkBytes,
      ),
    );
    return true;
  } catch (error) {
    console.warn(
      `[chunkedDecrypt] Could not open the file (conversation ${conversationId}, epoch ${epoch}):`,
      error,
    );
    return false;
  }
}

async function* onePiece(bytes: Uint8Array) {
  yield bytes;
}

/** The same for a file in memory; null when it doesn't open. */
export async function decryptChunkedBytes(
  sealed: Uint8Array,
  conversationId: string,
  epoch: number,
  baseNonce: string,
  chunkBytes: number,
): Promise<Uint8Array | null> {
  const key = await getSessionKey(conversationId, epoch);
  if (!key) return null;
  // Never longer than what it was sealed into.
  const plain = new Uint8Array(sealed.length);
  let length = 0;
  try {
    await decryptStream(
      key,
      sodium.fromBase64(baseNonce),
      sealed.length,
      onePiece(sealed),
      (bytes) => {
        plain.set(bytes, length);
        length += bytes.length;
      },
      chunkBytes,
    );
    return plain.subarray(0, length);
  } catch (error) {
    console.warn(
      `[chunkedDecrypt] Could not open the bytes (conversation ${conversationId}, epoch ${epoch}):`,
      error,
    );
    return null;
  }
}
