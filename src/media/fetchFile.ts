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

/** It is larger than whoever asked for it can use. */
export class FileTooLargeError extends Error {}

/** What seals a file makes it a little longer. */
const SEALED_PART = 1.01;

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

export type FetchLimits = {
  /** Whatever size its sender names, no more than this is fetched. */
  mostBytes?: number;
  /**
   * Learns how much came, also of a file that is of no use. One that is too large
   * counts as if it had come.
   */
  onFetched?: (bytes: number) => void;
};

type FetchOptions = FetchLimits & {
  signal: AbortSignal;
  onProgress: (part: number) => void;
};

/** Stops on its way what grows too large. Returns how long the part is. */
async function fetchPart(
  link: string,
  part: string,
  room: number,
  { signal, onProgress, onFetched }: Omit<FetchOptions, 'mostBytes'>,
): Promise<number> {
  const stopper = new AbortController();
  const stop = () => stopper.abort();
  signal.addEventListener('abort', stop);
  let isTooLarge = false;
  let fetched = 0;
  try {
    if (signal.aborted) stop();
    const { status } = await files.downloadAsync(link, part, {
      signal: stopper.signal,
      onProgress(done, total) {
        isTooLarge ||= Math.max(done, total) > room;
        fetched = isTooLarge ? Math.max(done, total) : done;
        if (isTooLarge) stop();
        else if (total > 0) onProgress(done / total);
      },
    });
    if (status !== 200) throw new Error(`The server answered ${status}`);
    fetched = (await files.infoAsync(part))?.size ?? 0;
    return fetched;
  } catch (error) {
    if (isTooLarge) throw new FileTooLargeError('Stopped on its way');
    throw error;
  } finally {
    signal.removeEventListener('abort', stop);
    onFetched?.(fetched);
  }
}

/**
 * Fetches a file and opens it. Parts that are here already aren't fetched again,
 * so a long video goes on where the line broke. False when it doesn't open.
 */
export async function fetchFile(
  attachment: Attachment,
  target: string,
  options: FetchOptions,
): Promise<boolean> {
  const { onProgress, mostBytes = Infinity } = options;
  const paths = storageObjectPaths(attachment);
  const parts = paths.map((_, index) => `${target}.p${index}`);
  let hadBegun = false;
  let room = mostBytes * SEALED_PART;
  try {
    for (const [index, path] of paths.entries()) {
      const part = `${target}.p${index}`;
      const held = await files.infoAsync(part);
      if (held) hadBegun = true;
      room -=
        held?.size ??
        (await fetchPart(
          await linkTo(attachment.storageBucket, path),
          part,
          room,
          {
            ...options,
            onProgress: (done) => onProgress((index + done) / paths.length),
          },
        ));
      if (room < 0) throw new FileTooLargeError(`Above ${mostBytes} bytes`);
    }
  } catch (error) {
    // Nobody comes back for the rest.
    if (error instanceof FileTooLargeError)
      for (const part of parts) await files.removeAsync(part);
    throw error;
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
