import { requireNativeModule } from 'expo';
import { Directory, File, FileMode, Paths } from 'expo-file-system';
import { createDownloadResumable, moveAsync } from 'expo-file-system/legacy';

import type { Files, TransferOptions } from './files.types';
import { throwIfAborted } from './throwIfAborted';

const folder = (directory: Directory) => directory.uri.replace(/\/*$/, '/');

/** A file whose folder exists. */
function target(uri: string): File {
  const file = new File(uri);
  file.parentDirectory.create({ intermediates: true, idempotent: true });
  return file;
}

function remove(uri: string): void {
  const { exists, isDirectory } = Paths.info(uri);
  if (exists) (isDirectory ? new Directory(uri) : new File(uri)).delete();
}

type ShareModule = {
  /** -1 where another application only hands over the whole. */
  sizeOf(uri: string): Promise<number>;
  copy(uri: string, to: string): Promise<void>;
  readPiece(uri: string, from: number, length: number): Promise<Uint8Array>;
};

const isForeign = (uri: string) => uri.startsWith('content:');

/**
 * For what other applications hand over. Expo opens only some of it, Android may
 * close that in the middle, and everything waits until it is open.
 */
const shareModule = () => requireNativeModule<ShareModule>('OvuShare');

async function* foreignPieces(uri: string, pieceBytes: number, from: number) {
  for (let at = from; ;) {
    const piece = await shareModule().readPiece(uri, at, pieceBytes);
    if (piece.length === 0) return;
    yield piece;
    at += piece.length;
  }
}

export const files: Files = {
  documentsFolder: folder(Paths.document),
  cacheFolder: folder(Paths.cache),
  async infoAsync(uri) {
    if (isForeign(uri)) {
      const size = await shareModule()
        .sizeOf(uri)
        .catch(() => null);
      return size === null ? null : { size: Math.max(0, size), modifiedAt: 0 };
    }
    const file = new File(uri);
    if (!file.exists) return null;
    const { size, modificationTime } = file.info();
    return { size: size ?? 0, modifiedAt: modificationTime ?? 0 };
  },
  readTextAsync: (uri) => new File(uri).text(),
  readBytesAsync: (uri) => new File(uri).bytes(),
  async *readPieces(uri, pieceBytes, from = 0) {
    if (isForeign(uri)) {
      yield* foreignPieces(uri, pieceBytes, from);
      return;
    }
    const handle = new File(uri).open(FileMode.ReadOnly);
    try {
      handle.offset = from;
      for (;;) {
        const piece = handle.readBytes(pieceBytes);
        if (piece.length === 0) return;
        yield piece;
        // Reading never waits here, so a long file would hold up all the rest.
        await new Promise((resolve) => setTimeout(resolve, 0));
      }
    } finally {
      handle.close();
    }
  },
  async writeAsync(uri, content) {
    target(uri).write(content);
  },
  async openWriterAsync(uri) {
    const file = target(uri);
    file.create({ overwrite: true });
    const handle = file.open(FileMode.WriteOnly);
    return {
      write: async (bytes) => handle.writeBytes(bytes),
      close: async () => handle.close(),
    };
  },
  async copyAsync(from, to) {
    remove(to);
    const copy = target(to);
    if (isForeign(from)) await shareModule().copy(from, to);
    else await new File(from).copy(copy);
  },
  async moveAsync(from, to) {
    remove(to);
    target(to);
    await moveAsync({ from, to });
  },
  removeAsync: async (uri) => remove(uri),
  async listAsync(uri) {
    const directory = new Directory(uri);
    return directory.exists ? directory.list().map((entry) => entry.name) : [];
  },
  async usageAsync(uri) {
    const directory = new Directory(uri);
    const entries = directory.exists ? directory.list() : [];
    const found = entries.filter((entry) => entry instanceof File);
    return {
      bytes: found.reduce((sum, { size }) => sum + (size ?? 0), 0),
      files: found.length,
    };
  },
  viewAddressAsync: async (uri) => uri,
  viewAddress: (uri) => uri,
  async uploadAsync(uri, url, options: TransferOptions = {}) {
    const { headers, onProgress, signal } = options;
    const { status, body } = await new File(uri).upload(url, {
      headers,
      signal,
      onProgress: ({ bytesSent, totalBytes }) =>
        onProgress?.(bytesSent, totalBytes),
    });
    return { status, body };
  },
  async downloadAsync(url, uri, options: TransferOptions = {}) {
    const { headers, onProgress, signal } = options;
    const arriving = `${uri}.part`;
    target(arriving);
    const download = createDownloadResumable(
      url,
      arriving,
      { headers },
      ({ totalBytesWritten, totalBytesExpectedToWrite }) =>
        onProgress?.(totalBytesWritten, totalBytesExpectedToWrite),
    );
    const cancel = () => void download.cancelAsync().catch(() => undefined);
    signal?.addEventListener('abort', cancel);
    try {
      throwIfAborted(signal);
      const result = await download.downloadAsync();
      if (!result) throw new Error('Download cancelled');
      if (result.status >= 200 && result.status < 300)
        await files.moveAsync(arriving, uri);
      return { status: result.status };
    } finally {
      signal?.removeEventListener('abort', cancel);
      remove(arriving);
    }
  },
};
