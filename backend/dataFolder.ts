import { createHash, randomBytes } from 'node:crypto';
import {
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { Database } from './database';
import { diskFull, isFull } from './disk';
import { BackendError } from './errors';
import { migrate, type Migration } from './migrations';

const cache = fileURLToPath(
  new URL('../node_modules/.cache/wendral/', import.meta.url),
);
const KEEP_UNUSED_MS = 3600 * 1000;
const SECRET_BYTES = 32;

/** Makes the folder, and says plainly when it can't be written. */
export function prepareFolder(folder: string): void {
  try {
    mkdirSync(join(folder, 'files'), { recursive: true });
    const probe = join(folder, 'probe');
    writeFileSync(probe, '');
    rmSync(probe);
  } catch (error) {
    throw new BackendError(
      `The data folder ${folder} can't be written. Free the way or set LOCAL_DATA to another folder.`,
      error,
    );
  }
  if (isFull(folder)) throw diskFull(folder);
}

/**
 * Two servers on one folder would destroy its data. A socket marks the holder:
 * unlike a file, it stops answering with the program, however that ends.
 */
export async function holdFolder(folder: string): Promise<() => Promise<void>> {
  const id = createHash('sha256').update(realpathSync(folder)).digest('hex');
  const path =
    process.platform === 'win32'
      ? `\\\\.\\pipe\\wendral-${id}`
      : join(tmpdir(), `wendral-${id.slice(0, 16)}.sock`);
  const held = await new Promise<boolean>((resolve) => {
    const probe = connect(path, () => resolve(true));
    probe.on('error', () => resolve(false));
    probe.unref();
  });
  if (held)
    throw new BackendError(
      `Another server is using the data folder ${folder}. End it or set LOCAL_DATA to another folder.`,
    );
  if (existsSync(path)) rmSync(path);
  const holder = createServer((socket) => socket.destroy());
  await new Promise<void>((resolve, reject) => {
    holder.once('error', reject);
    holder.listen(path, resolve);
  });
  holder.unref();
  return () => new Promise((resolve) => holder.close(() => resolve()));
}

export function emptyFolder(folder: string): void {
  // Half a database must not be taken for one, should this be broken off.
  const database = join(folder, 'database');
  const old = join(folder, 'database.old');
  rmSync(old, { recursive: true, force: true });
  if (existsSync(database)) renameSync(database, old);
  for (const part of ['database.old', 'files', 'secret'])
    rmSync(join(folder, part), { recursive: true, force: true });
  prepareFolder(folder);
}

/** The secret behind all tokens, made at the first start. */
export function readSecret(folder: string): string {
  const path = join(folder, 'secret');
  if (!existsSync(path)) {
    // Under another name first: half of one would be guessed.
    const draft = `${path}.new`;
    const secret = randomBytes(SECRET_BYTES).toString('base64url');
    writeFileSync(draft, secret, { mode: 0o600 });
    renameSync(draft, path);
  }
  const secret = readFileSync(path, 'utf8');
  if (Buffer.from(secret, 'base64url').length >= SECRET_BYTES) return secret;
  throw new BackendError(
    `The file ${path} is damaged. Delete it and start again: everybody stays signed in.`,
  );
}

/** Opens the folder's database and brings it up to date. */
export async function openDatabase(
  folder: string,
  migrations: Migration[],
  log: (line: string) => void,
): Promise<Database> {
  const path = join(folder, 'database');
  if (!existsSync(path)) {
    // Copied under another name first, so a broken-off copy is never opened.
    const copy = join(folder, 'database.new');
    rmSync(copy, { recursive: true, force: true });
    cpSync(await preparedDatabase(migrations), copy, { recursive: true });
    renameSync(copy, path);
  }
  const database = await Database.open(path, log).catch((error: unknown) => {
    throw new BackendError(
      `The database in ${path} can't be opened. Put the folder back from a copy or begin with empty data: --empty`,
      error,
    );
  });
  try {
    await migrate(database, migrations);
  } catch (error) {
    await database.close();
    throw error;
  }
  return database;
}

/**
 * A new database takes seconds to make, a copy a tenth of one. The prepared one
 * is found again by everything that went into it.
 */
async function preparedDatabase(migrations: Migration[]): Promise<string> {
  const id = createHash('sha256')
    .update(
      migrations.map(({ version, checksum }) => version + checksum).join(),
    )
    .digest('hex')
    .slice(0, 16);
  const path = join(cache, `database-${id}`);
  const now = new Date();
  if (existsSync(path)) {
    utimesSync(path, now, now);
    return path;
  }
  mkdirSync(cache, { recursive: true });
  if (isFull(cache)) throw diskFull(cache);
  const draft = `${path}.${process.pid}`;
  const database = await Database.open(draft);
  try {
    await migrate(database, migrations);
    await database.dropTemplates();
  } catch (error) {
    rmSync(draft, { recursive: true, force: true });
    throw error;
  } finally {
    await database.close();
  }
  try {
    renameSync(draft, path);
  } catch {
    // Somebody else was faster with the same one.
    rmSync(draft, { recursive: true, force: true });
  }
  forgetUnused(now);
  return path;
}

function forgetUnused(now: Date): void {
  for (const entry of readdirSync(cache)) {
    const path = join(cache, entry);
    if (!entry.startsWith('database-')) continue;
    if (now.getTime() - statSync(path).mtimeMs > KEEP_UNUSED_MS)
      rmSync(path, { recursive: true, force: true });
  }
}
