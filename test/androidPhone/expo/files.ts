/*
 * Carries out file operations on the computer's real disk, so what one call writes a later one can
 * read. File and folder objects hold only an address, which is checked and turned into a path at
 * each use. Handles keep an open file and their own position, and uploads keep what can stop them.
 * Uploads and downloads go through fetch. The older module takes plain addresses and skips the
 * check that the newer one makes.
 */
import { createHash } from 'node:crypto';
import {
  appendFileSync,
  closeSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

import type { Answers, ClassAnswers } from './answers';

type Path = { address: string };
/**
 * The descriptor from openSync, and the byte at which the next read or write begins.
 */
type Handle = { file: number; at: number };
type Upload = { stop: AbortController };
/**
 * Files look only at overwrite; folders only at the other two.
 */
type Creation = {
  intermediates?: boolean;
  overwrite?: boolean;
  idempotent?: boolean;
};

/** What Java takes for no address, or for more than the place of a file. */
const REFUSED = /[\p{Z}\p{Cc}"<>\\^`{|}[\]#?]|%(?![\dA-F]{2})/iu;

function pathOf(address: string): string {
  if (REFUSED.test(address)) throw new Error(`Java refuses ${address}`);
  return fileURLToPath(address);
}

const at = ({ address }: Path) => pathOf(address);
const isFolder = (path: string) =>
  statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;

const path = {
  construct(self: Path, address: string) {
    // Only the scheme is checked here. Characters that pathOf refuses come to light at the first
    // use of the object.
    if (!address.startsWith('file:')) throw new Error(`${address} is no file`);
    self.address = address;
  },
  properties: {
    exists: (self: Path) => existsSync(at(self)),
    // The call to at is there for its error: a path is never empty, so the result is the address,
    // unless it is refused.
    uri: (self: Path) => at(self) && self.address,
    // Undefined, not an error, if nothing is there.
    size: (self: Path) => statSync(at(self), { throwIfNoEntry: false })?.size,
  },
} satisfies ClassAnswers;

const file: ClassAnswers = {
  ...path,
  functions: {
    // With overwrite, an existing file is emptied. The folder around it has to exist already.
    create(self: Path, options?: Creation) {
      if (existsSync(at(self)) && !options?.overwrite)
        throw new Error('it already exists');
      writeFileSync(at(self), '');
    },
    write: (
      self: Path,
      content: string | Uint8Array,
      options?: { append?: boolean },
    ) => (options?.append ? appendFileSync : writeFileSync)(at(self), content),
    text: (self: Path) => readFileSync(at(self), 'utf8'),
    bytes: (self: Path) => new Uint8Array(readFileSync(at(self))),
    copy: (self: Path, to: Path) => copyFileSync(at(self), at(to)),
    // Throws if the file is missing, since rmSync isn't told to force it.
    delete: (self: Path) => rmSync(at(self)),
    info(self: Path) {
      const { size, mtimeMs } = statSync(at(self));
      return {
        exists: true,
        uri: self.address,
        size,
        modificationTime: mtimeMs,
      };
    },
  },
};

const folder: ClassAnswers = {
  ...path,
  functions: {
    create(self: Path, options?: Creation) {
      if (existsSync(at(self)) && !options?.idempotent)
        throw new Error('it already exists');
      mkdirSync(at(self), { recursive: options?.intermediates });
    },
    delete: (self: Path) => rmSync(at(self), { recursive: true }),
    // Lists one level only. Names are escaped on the way out, so one with a space comes back with
    // %20 and passes pathOf again.
    listAsRecords: (self: Path) =>
      readdirSync(at(self)).map((name) => {
        const inner = join(at(self), name);
        return {
          isDirectory: isFolder(inner),
          uri: pathToFileURL(inner).href,
        };
      }),
  },
};

const handle: ClassAnswers = {
  construct(self: Handle, opened: Path, mode: string) {
    // Any mode but r needs an existing file too, and keeps its content: writing goes over it from
    // the offset.
    self.file = openSync(at(opened), mode === 'r' ? 'r' : 'r+');
    self.at = 0;
  },
  functions: {
    readBytes(self: Handle, count: number) {
      const bytes = new Uint8Array(count);
      // The position is passed explicitly, so self.at alone decides where reading goes on, and
      // writes share it.
      const read = readSync(self.file, bytes, 0, count, self.at);
      self.at += read;
      // Cut to what was really read. With 10 bytes in the file and a count of 8, the calls give 8,
      // then 2, then 0 bytes.
      return bytes.subarray(0, read);
    },
    writeBytes(self: Handle, bytes: Uint8Array) {
      self.at += writeSync(self.file, bytes, 0, bytes.length, self.at);
    },
    close: (self: Handle) => closeSync(self.file),
  },
  properties: {
    // Reading passes no value, so the default leaves the position as it is; setting passes one,
    // and 0 counts as a value.
    offset: (self: Handle, from = self.at) => (self.at = from),
  },
};

const upload: ClassAnswers = {
  construct(self: Upload) {
    self.stop = new AbortController();
  },
  functions: {
    async start(
      { stop }: Upload,
      url: string,
      sent: Path,
      options: { httpMethod: string; headers?: Record<string, string> },
    ) {
      // The file is read whole before sending. An answer such as 404 is returned with its status;
      // only a failed or stopped request rejects.
      const answer = await fetch(url, {
        method: options.httpMethod,
        headers: { ...options.headers },
        body: readFileSync(at(sent)),
        signal: stop.signal,
      });
      return { status: answer.status, body: await answer.text(), headers: {} };
    },
    // Makes a running start reject. The signal stays aborted, so this object can't upload
    // afterwards.
    cancel: ({ stop }: Upload) => stop.abort(),
  },
};

/** Android's modules for files: today's, the one before it, and the pictures' cache. */
export function fileModules(
  documents: string,
  cache: string,
  open: (file: Path, mode: string) => unknown,
): Record<string, Answers> {
  const constants = {
    documentDirectory: `${pathToFileURL(documents)}/`,
    cacheDirectory: `${pathToFileURL(cache)}/`,
    bundleDirectory: 'asset://',
  };
  // Hashing turns any name, even an address with slashes, into one flat file name. Reading and
  // writing both go through here and so agree on it.
  const pictureOf = (name: string) =>
    join(cache, `${createHash('sha256').update(name).digest('hex')}.0`);
  return {
    ExpoImage: {
      functions: {
        getCachePath: (name: string) =>
          existsSync(pictureOf(name)) ? pictureOf(name) : null,
        writeToCache: (address: string, name: string) =>
          copyFileSync(pathOf(address), pictureOf(name)),
      },
    },
    FileSystem: {
      constants,
      functions: {
        // A missing place gives false twice instead of an error, but a refused address throws.
        info(url: string) {
          const place = pathOf(url);
          return { exists: existsSync(place), isDirectory: isFolder(place) };
        },
      },
      classes: {
        FileSystemFile: { ...file, functions: { ...file.functions, open } },
        FileSystemDirectory: folder,
        FileSystemFileHandle: handle,
        FileSystemUploadTask: upload,
      },
    },
    ExponentFileSystem: {
      constants,
      functions: {
        move: ({ from, to }: { from: string; to: string }) =>
          renameSync(fileURLToPath(from), fileURLToPath(to)),
        // Resolves only when the file is complete. The body is written whatever the status, so the
        // caller has to look at the status before using the file.
        async downloadResumableStart(
          url: string,
          to: string,
          _id: string,
          { headers }: { headers?: Record<string, string> },
        ) {
          const answer = await fetch(url, { headers: { ...headers } });
          mkdirSync(dirname(fileURLToPath(to)), { recursive: true });
          writeFileSync(
            fileURLToPath(to),
            new Uint8Array(await answer.arrayBuffer()),
          );
          return { uri: to, status: answer.status, headers: {} };
        },
      },
    },
  };
}
