import { encryptChunkedFile } from '../crypto/chunkedFiles';
import { sealedSize } from '../crypto/chunkedMedia';
import { writeWhole } from '../crypto/fileCipher';
import { MediaCryptoService } from '../crypto/MediaCryptoService';
import type { Attachment } from '../database/records';
import { files } from '../platform/files';
import { throwIfAborted } from '../platform/throwIfAborted';
import { listObjects, uploadObject } from '../services/storedObjects';
import { oneAhead } from '../utils/oneAhead';
import { storageObjectPaths } from './fetchFile';

const MIB = 1 << 20;

/** How files are stored that are new; those that are there keep their form. */
export const storedSizes = {
  /** Larger ones are sealed in chunks. */
  sealedWhole: 4 * MIB,
  chunk: MIB,
  /** Of the file as it is stored. */
  part: 48 * MIB,
};

/** What a file is on the server: the same file in the same form has the same bytes. */
export type StoredForm = Pick<
  Attachment,
  | 'conversationId'
  | 'storageBucket'
  | 'storagePath'
  | 'mimeType'
  | 'encryptionVersion'
  | 'keyEpoch'
  | 'cipherNonce'
  | 'cipherChunkBytes'
  | 'partCount'
>;

const TAG_BYTES = 16;

/** From the size of the readable file. */
export const storedSize = (
  size: number,
  {
    encryptionVersion,
    cipherChunkBytes,
  }: Pick<StoredForm, 'encryptionVersion' | 'cipherChunkBytes'>,
): number => {
  if (encryptionVersion === 0) return size;
  return cipherChunkBytes === null
    ? size + TAG_BYTES
    : sealedSize(size, cipherChunkBytes);
};

type Part = { from: number; to: number };

async function copyPart(uri: string, to: string, part: Part): Promise<void> {
  await writeWhole(to, async (write) => {
    let at = part.from;
    for await (const piece of files.readPieces(uri, MIB, part.from)) {
      await write(piece.subarray(0, part.to - at));
      at += piece.length;
      if (at >= part.to) return;
    }
  });
}

/** Writes a part of the file as it is to be stored. */
async function writePart(
  uri: string,
  to: string,
  form: StoredForm,
  part: Part,
): Promise<void> {
  const { conversationId, keyEpoch, cipherNonce, cipherChunkBytes } = form;
  if (form.encryptionVersion === 0) return copyPart(uri, to, part);
  if (keyEpoch === null || cipherNonce === null)
    throw new Error('This file can only be stored sealed');
  if (cipherChunkBytes === null) {
    const { ciphertext } = await MediaCryptoService.encrypt(
      conversationId,
      keyEpoch,
      await files.readBytesAsync(uri),
      cipherNonce,
    );
    return files.writeAsync(to, ciphertext);
  }
  await encryptChunkedFile(
    uri,
    to,
    conversationId,
    keyEpoch,
    cipherChunkBytes,
    { nonce: cipherNonce, part },
  );
}

/**
 * Puts a file on the server, part by part: the next is sealed while one goes up.
 * `goesOn`: earlier tries may have stored some, which aren't sent again.
 */
export async function storeFile(
  uri: string,
  form: StoredForm,
  {
    goesOn,
    signal,
    onProgress,
  }: {
    goesOn: boolean;
    signal?: AbortSignal;
    /** The part that the server has, 0 to 1. */
    onProgress?: (part: number) => void;
  },
): Promise<void> {
  const { storageBucket: bucket, partCount } = form;
  const info = await files.infoAsync(uri);
  if (!info) throw new Error('The file is gone');
  const size = storedSize(info.size, form);
  const partBytes = Math.ceil(size / partCount);
  const paths = storageObjectPaths(form);
  const stored = goesOn ? await listObjects(bucket, paths) : [];
  const missing = paths.flatMap((path, index) => {
    const from = index * partBytes;
    const part = { from, to: Math.min(from + partBytes, size) };
    return stored.includes(path) ? [] : [{ path, part }];
  });

  const lengthOf = ({ part }: { part: Part }) => part.to - part.from;
  let left = missing.reduce((sum, one) => sum + lengthOf(one), 0);
  const tell = (sent: number) => onProgress?.(1 - (left - sent) / size);
  tell(0);
  const way = { signal, onProgress: tell };

  const isReadable = form.encryptionVersion === 0;
  const type = isReadable ? form.mimeType : 'application/octet-stream';
  if (isReadable && partCount === 1) {
    for (const { path } of missing)
      await uploadObject({ bucket, path }, uri, type, way);
    return;
  }
  const name = form.storagePath.replace(/^.*\//, '');
  const folder = `${files.cacheFolder}uploads/${name}/`;
  const parts = oneAhead(missing, async ({ path, part }) => {
    throwIfAborted(signal);
    const made = `${folder}${part.from}`;
    await writePart(uri, made, form, part);
    return { path, part, made };
  });
  try {
    for await (const { path, part, made } of parts) {
      await uploadObject({ bucket, path }, made, type, way);
      left -= lengthOf({ part });
      await files.removeAsync(made);
    }
  } finally {
    await files.removeAsync(folder);
  }
}
