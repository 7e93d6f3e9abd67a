import {
  CHUNK_PLAIN_BYTES,
  NONCE_BYTES,
  sealedSize,
} from '../../crypto/chunkedMedia';
import { fileCipherAside } from '../../crypto/fileCipherAside';
import type { FileToBackUp } from '../../database/dao/mediaBackupDao';
import { files } from '../../platform/files';
import { sodium } from '../../platform/sodium';
import { throwIfAborted } from '../../platform/throwIfAborted';
import { BACKUP_FOLDER } from '../../services/backupFolder';
import { uploadObject } from '../../services/storedObjects';
import { supabase } from '../../services/supabase';
import { chunksOf } from '../../utils/chunksOf';
import { oneAhead } from '../../utils/oneAhead';
import {
  BACKUP_BUCKET,
  fetchBackupObject,
  serverReason,
} from './backupObjects';

const REMOVED_AT_ONCE = 100;

/** Begins every copy, and the nonce of its chunks follows. */
const MAGIC = new TextEncoder().encode('OMB1');
const HEAD_BYTES = MAGIC.length + NONCE_BYTES;

/** Larger copies are stored in parts of this size. */
export const copySizes = { part: 48 << 20 };

/** The sealed copy of a file in the account's own folder on the server. */
export type MediaCopy = {
  id: string;
  /** In bytes. */
  bytes: number;
  /** Names of its objects, in order. */
  parts: string[];
  /** When its first object was stored. */
  createdAt: string;
};

const folderOf = (userId: string) => `${userId}/media`;

async function ask(name: 'list_media_copies' | 'sum_up_media_copies') {
  const { data, error } = await supabase.rpc(name);
  if (error) throw new Error(serverReason(error), { cause: error });
  return data;
}

/** By the id of their attachment. */
export async function listCopies(): Promise<Map<string, MediaCopy>> {
  const copies = new Map<string, MediaCopy>();
  const stored: [string, number, string][] = await ask('list_media_copies');
  for (const [name, bytes, createdAt] of stored) {
    const id = /^(.+)\.bin(\.p\d{3})?$/.exec(name)?.[1];
    if (id === undefined) continue;
    const copy = copies.get(id) ?? { id, bytes: 0, parts: [], createdAt };
    copy.bytes += bytes;
    copy.parts.push(name);
    if (createdAt < copy.createdAt) copy.createdAt = createdAt;
    copies.set(id, copy);
  }
  return copies;
}

/** How many there are, and how large they are together. */
export const cloudMediaSummary = (): Promise<{
  files: number;
  bytes: number;
  /** By the server's clock. */
  now: string;
}> => ask('sum_up_media_copies');

export async function removeCopies(
  userId: string,
  copies: MediaCopy[],
): Promise<void> {
  const paths = copies.flatMap(({ parts }) =>
    parts.map((name) => `${folderOf(userId)}/${name}`),
  );
  for (const some of chunksOf(paths, REMOVED_AT_ONCE)) {
    const { error } = await supabase.storage.from(BACKUP_BUCKET).remove(some);
    if (error) throw new Error(error.message, { cause: error });
  }
}

/** The file itself is at fault, and not the way to the server. */
export class UnreadableFileError extends Error {}

const unreadable = (cause: unknown): never => {
  throw new UnreadableFileError('The file could not be sealed', { cause });
};

/**
 * The same for the same file, so that a copy that broke off goes on with the same
 * bytes, and never the same for two: so it also tells whose copy it is.
 */
async function nonceFor({ id, localUri }: FileToBackUp, key: Uint8Array) {
  const content = await fileCipherAside.hash(localUri);
  return sodium
    .hash([key, content].map(sodium.toBase64).concat(id).join('\n'))
    .subarray(0, NONCE_BYTES);
}

function headOf(baseNonce: Uint8Array): Uint8Array {
  const head = new Uint8Array(HEAD_BYTES);
  head.set(MAGIC);
  head.set(baseNonce, MAGIC.length);
  return head;
}

/**
 * Seals a file and stores it. `begun`: parts of the same copy that are there
 * already. `replaced`: an earlier copy, which goes for it. False when `isOver`
 * stopped it between two parts.
 */
export async function storeCopy(
  userId: string,
  file: FileToBackUp,
  key: Uint8Array,
  {
    begun,
    replaced,
    isOver,
  }: { begun: string[]; replaced?: MediaCopy; isOver: () => Promise<boolean> },
): Promise<boolean> {
  const { id, localUri } = file;
  const info = await files.infoAsync(localUri);
  if (!info) throw new UnreadableFileError('The file is gone');
  const size = HEAD_BYTES + sealedSize(info.size, CHUNK_PLAIN_BYTES);
  const count = Math.ceil(size / copySizes.part);
  const parts = Array.from({ length: count }, (_, index) => ({
    name: `${id}.bin${count > 1 ? `.p${String(index).padStart(3, '0')}` : ''}`,
    start: index * copySizes.part,
  }));
  const missing = parts.filter(({ name }) => !begun.includes(name));
  if (missing.length === 0) return true;

  const baseNonce = await nonceFor(file, key).catch(unreadable);
  const made = oneAhead(missing, async ({ name, start }) => {
    const uri = BACKUP_FOLDER + name;
    const chunks = { key, baseNonce, chunkBytes: CHUNK_PLAIN_BYTES };
    await fileCipherAside
      .sealChunks(
        localUri,
        uri,
        start === 0 ? { ...chunks, head: headOf(baseNonce) } : chunks,
        {
          from: Math.max(0, start - HEAD_BYTES),
          to: start + copySizes.part - HEAD_BYTES,
        },
      )
      .catch(unreadable);
    return { name, uri };
  });
  let left = missing.length;
  try {
    for await (const { name, uri } of made) {
      // Nothing that is stored is ever written over.
      if (replaced && left === missing.length)
        await removeCopies(userId, [replaced]);
      const path = `${folderOf(userId)}/${name}`;
      const type = 'application/octet-stream';
      await uploadObject({ bucket: BACKUP_BUCKET, path }, uri, type);
      await files.removeAsync(uri);
      left -= 1;
      if (left > 0 && (await isOver())) return false;
    }
    return true;
  } finally {
    for (const { name } of missing)
      await files.removeAsync(BACKUP_FOLDER + name);
  }
}

async function readHead(uri: string): Promise<Uint8Array> {
  for await (const piece of files.readPieces(uri, HEAD_BYTES))
    return piece.slice();
  return new Uint8Array();
}

/**
 * Fetches a copy and opens it into a file. False when it arrived whole and isn't the
 * file's: it was made under another key or of another file, or is damaged. A long
 * video goes on where it broke off, or where `mayFetch` stopped it.
 */
export async function fetchCopy(
  userId: string,
  { id, parts }: MediaCopy,
  key: Uint8Array,
  target: string,
  {
    signal,
    mayFetch,
  }: { signal: AbortSignal; mayFetch: () => Promise<boolean> },
): Promise<boolean> {
  const fetched = parts.map((name) => `${BACKUP_FOLDER}restored-${name}`);
  for (const [index, uri] of fetched.entries()) {
    if (await files.infoAsync(uri)) continue;
    if (!(await mayFetch())) throw new Error('The rest waits for Wi-Fi');
    await fetchBackupObject(`${folderOf(userId)}/${parts[index]}`, uri, {
      signal,
    });
  }
  try {
    throwIfAborted(signal);
    const head = await readHead(fetched[0] ?? '');
    const isCopy = MAGIC.every((byte, index) => byte === head[index]);
    if (!isCopy || head.length < HEAD_BYTES) return false;
    const baseNonce = head.subarray(MAGIC.length);
    const chunks = { key, baseNonce, chunkBytes: CHUNK_PLAIN_BYTES, head };
    try {
      await fileCipherAside.openChunks(fetched, target, chunks);
    } catch (error) {
      // Where it opens, it was the disk that had no room.
      const opens = await fileCipherAside
        .openChunks(fetched, null, chunks)
        .then(
          () => true,
          () => false,
        );
      if (opens) throw error;
      return false;
    }
    // The server may have put the copy of another file there.
    const expected = await nonceFor({ id, localUri: target }, key);
    return expected.every((byte, index) => byte === baseNonce[index]);
  } finally {
    for (const uri of fetched) await files.removeAsync(uri);
  }
}
