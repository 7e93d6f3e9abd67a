import { decryptChunkedFile } from '../crypto/chunkedFiles';
import { readJoined, writeWhole } from '../crypto/fileCipher';
import { MediaCryptoService } from '../crypto/MediaCryptoService';
import type { Attachment } from '../database/records';
import { files } from '../platform/files';
import { supabase } from '../services/supabase';

const LINK_SECONDS = 3_600;
const PIECE_BYTES = 1 << 20;

/** The storage service itself says that it doesn't have the file. */
export class FileGoneError extends Error {}

/** A file of one part lies at its bare path. */
export const storageObjectPaths = ({
  storagePath,
  partCount,
}: Pick<Attachment, 'storagePath' | 'partCount'>): string[] =>
  partCount > 1
    ? Array.from(
        { length: partCount },
        (_, index) => `${storagePath}.p${String(index).padStart(3, '0')}`,
      )
    : [storagePath];

export async function linkTo(bucket: string, path: string): Promise<string> {
  const { data, error } = await supabase.storage
    .from(bucket)
    .createSignedUrl(path, LINK_SECONDS);
  if (!error) return data.signedUrl;
  const { status, statusCode } = error;
  // It names the real status in the body; a 404 of its own is anybody's.
  if (statusCode === 'NoSuchKey' || (status === 400 && statusCode === '404'))
    throw new FileGoneError(`${bucket}/${path} is no longer on the server`);
  throw error;
}

/** False when it doesn't open: it was changed, or the key is missing. */
async function openInto(
  target: string,
  parts: string[],
  attachment: Attachment,
): Promise<boolean> {
  const { conversationId, encryptionVersion } = attachment;
  const { cipherNonce, cipherChunkBytes } = attachment;
  const epoch = attachment.keyEpoch ?? 0;
  const [first = ''] = parts;
  if (encryptionVersion === 0) {
    if (parts.length === 1) await files.moveAsync(first, target);
    else
      await writeWhole(target, async (write) => {
        for await (const piece of readJoined(parts, PIECE_BYTES))
          await write(piece);
      });
    return true;
  }
  if (cipherNonce === null) return false;
  if (cipherChunkBytes !== null)
    return decryptChunkedFile(
      parts,
      target,
      conversationId,
      epoch,
      cipherNonce,
      cipherChunkBytes,
    );
  const sealed = await files.readBytesAsync(first);
  const plain = await MediaCryptoService.decrypt(
    conversationId,
    epoch,
    sealed,
    cipherNonce,
  );
  if (plain) await writeWhole(target, async (write) => write(plain));
  return plain !== null;
}

/**
 * Fetches a file and opens it. Parts that are here already aren't fetched again,
 * so a long video goes on where the line broke. False when it doesn't open.
 */
export async function fetchFile(
  attachment: Attachment,
  target: string,
  options: { signal: AbortSignal; onProgress: (part: number) => void },
): Promise<boolean> {
  const { signal, onProgress } = options;
  const paths = storageObjectPaths(attachment);
  const parts = paths.map((_, index) => `${target}.p${index}`);
  let hadBegun = false;
  for (const [index, path] of paths.entries()) {
    const part = `${target}.p${index}`;
    if (await files.infoAsync(part)) {
      hadBegun = true;
      continue;
    }
    const link = await linkTo(attachment.storageBucket, path);
    const { status } = await files.downloadAsync(link, part, {
      signal,
      onProgress: (done, total) => {
        if (total > 0) onProgress((index + done / total) / paths.length);
      },
    });
    if (status !== 200) throw new Error(`The server answered ${status}`);
  }
  let isOpen = false;
  try {
    isOpen = await openInto(target, parts, attachment);
  } finally {
    for (const part of parts) await files.removeAsync(part);
  }
  // Since it began, the file may have been put back, sealed anew.
  return isOpen || (hadBegun && fetchFile(attachment, target, options));
}
