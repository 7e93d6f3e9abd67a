import { digest } from '../platform/digest';
import { files } from '../platform/files';
import { sodium } from '../platform/sodium';
import {
  type BackupSeal,
  EnvelopeFault,
  openEnvelope,
  type OpenedEnvelope,
  sealEnvelope,
} from './backupEnvelope';
import {
  decryptStream,
  encryptStream,
  plainStartOf,
  type SealedPart,
  type Write,
} from './chunkedMedia';
import { CHUNK_TAG_BYTES } from './formats';

const HASHED_PIECE_BYTES = 1 << 20;
const HASHED_AT_ONCE = 4;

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

/** Files that follow each other, as one. */
export async function* readJoined(
  uris: string[],
  pieceBytes: number,
  from = 0,
) {
  for (const [index, uri] of uris.entries())
    yield* files.readPieces(uri, pieceBytes, index === 0 ? from : 0);
}

type Chunked = {
  key: Uint8Array;
  baseNonce: Uint8Array;
  chunkBytes: number;
  /** Stands before the chunks as it is. */
  head?: Uint8Array;
};
type Whole = { key: Uint8Array; nonce: Uint8Array };

/**
 * What is done with every byte of a file, and what else takes long. It may run
 * beside the thread that draws (`fileCipherAside`), so it takes and gives nothing
 * but plain data.
 */
export const fileCipher = {
  async sealChunks(
    from: string,
    to: string,
    { key, baseNonce, chunkBytes, head }: Chunked,
    part?: SealedPart,
  ): Promise<void> {
    await sodium.ready;
    const size = await sizeOf(from);
    const start = part ? plainStartOf(part, chunkBytes) : 0;
    const pieces = files.readPieces(from, chunkBytes, start);
    await writeWhole(to, async (write) => {
      if (head) await write(head);
      await encryptStream(
        key,
        baseNonce,
        size,
        pieces,
        write,
        chunkBytes,
        part,
      );
    });
  },

  /**
   * The sealed file may lie here in several parts. With nowhere to write to it only
   * finds out whether they open.
   */
  async openChunks(
    from: string[],
    to: string | null,
    { key, baseNonce, chunkBytes, head }: Chunked,
  ): Promise<void> {
    await sodium.ready;
    const sizes = await Promise.all(from.map(sizeOf));
    const start = head?.length ?? 0;
    const size = sizes.reduce((sum, each) => sum + each, -start);
    const pieces = readJoined(from, chunkBytes + CHUNK_TAG_BYTES, start);
    const open = (write: Write) =>
      decryptStream(key, baseNonce, size, pieces, write, chunkBytes);
    await (to === null ? open(() => undefined) : writeWhole(to, open));
  },

  async sealBytes(bytes: Uint8Array, { key, nonce }: Whole) {
    await sodium.ready;
    return sodium.aeadEncrypt(bytes, '', nonce, key);
  },

  async openBytes(sealed: Uint8Array, { key, nonce }: Whole) {
    await sodium.ready;
    return sodium.aeadDecrypt(sealed, '', nonce, key);
  },

  async passwordKey(password: string, salt: Uint8Array): Promise<Uint8Array> {
    await sodium.ready;
    return sodium.passwordKey(password, salt);
  },

  async sealBackup(
    database: string,
    to: string,
    seal: BackupSeal,
  ): Promise<void> {
    await sodium.ready;
    await writeWhole(to, (write) => sealEnvelope(database, seal, write));
  },

  async openBackup(
    from: string,
    to: string,
    owner: Pick<BackupSeal, 'userId' | 'secret'>,
  ): Promise<OpenedEnvelope> {
    await sodium.ready;
    let vaultKey: Uint8Array | null = null;
    try {
      await writeWhole(to, async (write) => {
        vaultKey = await openEnvelope(from, owner, write);
      });
      return { fault: null, vaultKey };
    } catch (error) {
      // An error of ours would be a plain one on the other side.
      if (error instanceof EnvelopeFault) return { fault: error.fault };
      throw error;
    }
  },

  /** A hash of the hashes of its pieces. */
  async hash(uri: string): Promise<Uint8Array> {
    const hashes: Promise<Uint8Array>[] = [];
    for await (const piece of files.readPieces(uri, HASHED_PIECE_BYTES)) {
      // It takes the bytes before it returns.
      hashes.push(digest.sha256BytesAsync(piece));
      await hashes.at(-HASHED_AT_ONCE);
    }
    const joined = new Uint8Array(hashes.length * 32);
    for (const [index, hash] of hashes.entries())
      joined.set(await hash, index * 32);
    return digest.sha256BytesAsync(joined);
  },
};

export type FileCipher = typeof fileCipher;
