import { isOutOfRoom } from '../platform/outOfRoom';
import { sodium } from '../platform/sodium';
import { getSessionKey } from './chatKeys';
import {
  CHUNK_PLAIN_BYTES,
  decryptStream,
  NONCE_BYTES,
  type SealedPart,
} from './chunkedMedia';
import { fileCipherAside } from './fileCipherAside';
import { requireKey } from './MediaCryptoService';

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
  await fileCipherAside.sealChunks(
    from,
    to,
    { key, baseNonce, chunkBytes },
    part,
  );
  return sodium.toBase64(baseNonce);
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
  nonce: string,
  chunkBytes: number,
): Promise<boolean> {
  const key = await getSessionKey(conversationId, epoch);
  if (!key) return false;
  try {
    const baseNonce = sodium.fromBase64(nonce);
    await fileCipherAside.openChunks(from, to, { key, baseNonce, chunkBytes });
    return true;
  } catch (error) {
    // Nothing is wrong with the file.
    if (isOutOfRoom(error)) throw error;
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
