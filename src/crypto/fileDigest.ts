import type { Attachment } from '../database/records';
import { digest } from '../platform/digest';
import { files } from '../platform/files';
import { sodium } from '../platform/sodium';
import { bindingOf } from './formats';
import { requireKey } from './MediaCryptoService';

const PIECE_BYTES = 1 << 20;

async function hashPieces(uri: string): Promise<Uint8Array> {
  const hashes: Uint8Array[] = [];
  for await (const piece of files.readPieces(uri, PIECE_BYTES))
    hashes.push(await digest.sha256BytesAsync(piece));
  const joined = new Uint8Array(hashes.length * 32);
  hashes.forEach((hash, index) => joined.set(hash, index * 32));
  return digest.sha256BytesAsync(joined);
}

/**
 * Of a readable file, by its sender, so that nobody can put another in its place.
 * In encrypted chats only who has the chat's key can make it or try a guess.
 * Fails while the key is missing.
 */
export async function fileDigest(
  uri: string,
  { conversationId, keyEpoch }: Pick<Attachment, 'conversationId' | 'keyEpoch'>,
): Promise<string> {
  await sodium.ready;
  const key =
    keyEpoch === null ? null : await requireKey(conversationId, keyEpoch);
  const pieces = sodium.toBase64(await hashPieces(uri));
  return digest.sha256Async(
    bindingOf('file', pieces, key ? sodium.toBase64(key) : ''),
  );
}
