import type { Attachment } from '../database/records';
import { digest } from '../platform/digest';
import { sodium } from '../platform/sodium';
import { fileCipherAside } from './fileCipherAside';
import { bindingOf } from './formats';
import { requireKey } from './MediaCryptoService';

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
  const pieces = sodium.toBase64(await fileCipherAside.hash(uri));
  return digest.sha256Async(
    bindingOf('file', pieces, key ? sodium.toBase64(key) : ''),
  );
}
