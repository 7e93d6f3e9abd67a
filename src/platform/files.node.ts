import {
  copyFile,
  mkdir,
  open,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  writeFile,
} from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

import type { Files, TransferOptions } from './files.types';
import { leaveMemory, phone } from './phone.node';
import { transport } from './transport.node';

const folder = (name: string) =>
  `${pathToFileURL(join(phone.folder, name)).href}/`;

async function pathOf(uri: string): Promise<string> {
  await leaveMemory();
  return fileURLToPath(uri);
}

async function targetOf(uri: string): Promise<string> {
  const path = await pathOf(uri);
  await mkdir(dirname(path), { recursive: true });
  return path;
}

/** Whatever the application still has open, its end closes. */
async function openFile(path: string, mode: 'r' | 'w') {
  const file = await open(path, mode);
  phone.atEnd?.push(() => void file.close().catch(() => undefined));
  return file;
}

const missing = (error: unknown) =>
  (error as NodeJS.ErrnoException).code === 'ENOENT';

export const files: Files = {
  documentsFolder: folder('documents'),
  cacheFolder: folder('cache'),
  async infoAsync(uri) {
    try {
      const { size, mtimeMs } = await stat(await pathOf(uri));
      return { size, modifiedAt: mtimeMs };
    } catch (error) {
      if (missing(error)) return null;
      throw error;
    }
  },
  readTextAsync: async (uri) => readFile(await pathOf(uri), 'utf8'),
  readBytesAsync: async (uri) =>
    new Uint8Array(await readFile(await pathOf(uri))),
  async *readPieces(uri, pieceBytes, from = 0) {
    const file = await openFile(await pathOf(uri), 'r');
    const piece = new Uint8Array(pieceBytes);
    let at = from;
    try {
      for (;;) {
        await leaveMemory();
        const { bytesRead } = await file.read(piece, 0, pieceBytes, at);
        if (bytesRead === 0) return;
        at += bytesRead;
        yield piece.subarray(0, bytesRead);
      }
    } finally {
      await file.close();
    }
  },
  async writeAsync(uri, content) {
    await writeFile(await targetOf(uri), content);
  },
  async openWriterAsync(uri) {
    const file = await openFile(await targetOf(uri), 'w');
    return {
      async write(bytes) {
        await leaveMemory();
        await file.writeFile(bytes);
      },
      close: () => file.close(),
    };
  },
  async copyAsync(from, to) {
    await copyFile(await pathOf(from), await targetOf(to));
  },
  async moveAsync(from, to) {
    await rename(await pathOf(from), await targetOf(to));
  },
  async removeAsync(uri) {
    await rm(await pathOf(uri), { recursive: true, force: true });
  },
  async listAsync(uri) {
    try {
      return await readdir(await pathOf(uri));
    } catch (error) {
      if (missing(error)) return [];
      throw error;
    }
  },
  async usageAsync(uri) {
    const names = await files.listAsync(uri);
    const found = await Promise.all(
      names.map((name) => files.infoAsync(uri + name)),
    );
    return {
      bytes: found.reduce((sum, info) => sum + (info?.size ?? 0), 0),
      files: found.length,
    };
  },
  viewAddressAsync: async (uri) => uri,
  viewAddress: (uri) => uri,
  async uploadAsync(uri, url, { headers, signal }: TransferOptions = {}) {
    const body = await readFile(await pathOf(uri));
    const answer = await transport.fetch(url, {
      method: 'POST',
      headers,
      signal,
      body,
    });
    return { status: answer.status, body: await answer.text() };
  },
  async downloadAsync(url, uri, { headers, signal }: TransferOptions = {}) {
    const answer = await transport.fetch(url, { headers, signal });
    if (answer.ok)
      await files.writeAsync(uri, new Uint8Array(await answer.arrayBuffer()));
    return { status: answer.status };
  },
};
