import {
  createReadStream,
  createWriteStream,
  existsSync,
  mkdtempSync,
  rmSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';

import Database from 'libsql';
import type { Page } from 'playwright-core';

const FILE = 'ovu_v16_final.db';
/** What was written last may still stand in a file of its own. */
const FILES = [FILE, `${FILE}-wal`];

/**
 * Runs in the page: hands the phone's files to the server there, or takes them
 * back. The browser's SQLite keeps each one's name in front of its content.
 */
async function transfer({
  names,
  server,
  way,
}: {
  names: string[];
  server: string;
  way: 'out' | 'in';
}): Promise<void> {
  const HEADER_BYTES = 4_096;
  const folders = [await navigator.storage.getDirectory()];
  for (const folder of folders)
    for await (const entry of folder.values()) {
      if (entry.kind === 'directory') {
        folders.push(entry as FileSystemDirectoryHandle);
        continue;
      }
      const handle = entry as FileSystemFileHandle;
      const file = await handle.getFile();
      const [path = ''] = (await file.slice(0, 512).text()).split('\0');
      const name = names.find((known) => path.endsWith(known));
      if (!name) continue;
      if (way === 'out') {
        const body = file.slice(HEADER_BYTES);
        await fetch(server + name, { method: 'POST', body });
        continue;
      }
      const content = await (await fetch(server + name)).arrayBuffer();
      const writable = await handle.createWritable({ keepExistingData: true });
      await writable.truncate(HEADER_BYTES);
      await writable.seek(HEADER_BYTES);
      await writable.write(content);
      await writable.close();
    }
}

/**
 * Changes what a phone holds, as if it had been in use for years. It must have
 * an account; the application starts anew afterwards.
 */
export async function editDatabase(
  page: Page,
  edit: (database: Database.Database) => void,
): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'wendral-'));
  const server = createServer(async (request, response) => {
    response.setHeader('access-control-allow-origin', '*');
    const path = join(folder, request.url ?? '');
    if (request.method === 'POST') {
      await pipeline(request, createWriteStream(path));
      response.end();
    } else if (existsSync(path)) createReadStream(path).pipe(response);
    else response.end();
  });
  await new Promise<void>((resolve) =>
    server.listen(0, '127.0.0.1', () => resolve()),
  );
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const app = new URL('/', page.url()).href;
  const move = (way: 'out' | 'in') =>
    page.evaluate(transfer, { names: FILES, server: address, way });
  try {
    // A page of the same origin that doesn't start the application.
    await page.goto(new URL('/favicon.ico', app).href);
    await move('out');
    const database = new Database(join(folder, FILE));
    edit(database);
    database.exec('PRAGMA journal_mode = DELETE');
    database.close();
    await move('in');
  } finally {
    server.close();
    rmSync(folder, { recursive: true, force: true });
  }
  await page.goto(app);
}
