import { AccessHandlePoolVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/AccessHandlePoolVFS';
import { FacadeVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/FacadeVFS';
import {
  SQLITE_CANTOPEN,
  SQLITE_FULL,
  SQLITE_IOERR_SHORT_READ,
  SQLITE_IOERR_WRITE,
  SQLITE_OK,
} from '../../node_modules/expo-sqlite/web/wa-sqlite/sqlite-constants';

import { isOutOfRoom } from './outOfRoom';

/** The compiler knows it only for workers. */
type InPlace = {
  read(bytes: Uint8Array, options: { at: number }): number;
  write(bytes: Uint8Array, options: { at: number }): number;
  truncate(size: number): void;
  getSize(): number;
  close(): void;
};
type Handle = FileSystemFileHandle & {
  createSyncAccessHandle(): Promise<InPlace>;
};

/**
 * What SQLite is told of a write. An error that went right through it would leave it
 * in the middle of what it was doing, and the database unusable. False: not all was
 * written, which is how private windows say that there is no room.
 */
function statusOf(write: () => boolean): number {
  try {
    return write() ? SQLITE_OK : SQLITE_FULL;
  } catch (error) {
    return isOutOfRoom(error) ? SQLITE_FULL : SQLITE_IOERR_WRITE;
  }
}

/** The databases that stay open, each with its log. */
export class PooledFiles extends AccessHandlePoolVFS {
  jWrite(id: number, from: Uint8Array, at: number) {
    return statusOf(() => super.jWrite(id, from, at) === SQLITE_OK);
  }
}

/** Where the header says whether there is a write-ahead log. */
const LOG_VERSIONS_AT = 18;

/**
 * Single databases in the browser's private storage, as any SQLite has them on a
 * disk. There is nothing else beside them: journals stay in memory.
 */
export class SqliteFiles extends FacadeVFS {
  private readonly taken = new Map<string, InPlace>();
  private readonly open = new Map<number, InPlace>();
  private lastName = 0;

  /** SQLite can't wait for a file, so it is opened before. Returns its name. */
  async take(handle: FileSystemFileHandle): Promise<string> {
    const file = await (handle as Handle).createSyncAccessHandle();
    const versions = new Uint8Array(2);
    file.read(versions, { at: LOG_VERSIONS_AT });
    // A copy says so as well, and has none.
    if (versions[0] === 2)
      file.write(versions.fill(1), { at: LOG_VERSIONS_AT });
    const name = `file${(this.lastName += 1)}`;
    this.taken.set(name, file);
    return name;
  }

  jOpen(name: string | null, id: number, flags: number, given: DataView) {
    const file = this.taken.get(name ?? '');
    if (!file) return SQLITE_CANTOPEN;
    this.open.set(id, file);
    given.setInt32(0, flags, true);
    return SQLITE_OK;
  }

  jAccess(name: string, _flags: number, isThere: DataView) {
    isThere.setInt32(0, Number(this.taken.has(name)), true);
    return SQLITE_OK;
  }

  jClose(id: number) {
    const file = this.fileOf(id);
    this.open.delete(id);
    for (const [name, each] of this.taken)
      if (each === file) this.taken.delete(name);
    file.close();
    return SQLITE_OK;
  }

  jRead(id: number, into: Uint8Array, at: number) {
    // The memory that is given isn't taken as it is by every browser.
    const length = this.fileOf(id).read(into.subarray(), { at });
    if (length === into.byteLength) return SQLITE_OK;
    into.fill(0, length);
    return SQLITE_IOERR_SHORT_READ;
  }

  jWrite(id: number, from: Uint8Array, at: number) {
    const file = this.fileOf(id);
    return statusOf(
      () => file.write(from.subarray(), { at }) === from.byteLength,
    );
  }

  jTruncate(id: number, size: number) {
    this.fileOf(id).truncate(size);
    return SQLITE_OK;
  }

  jFileSize(id: number, size: DataView) {
    size.setBigInt64(0, BigInt(this.fileOf(id).getSize()), true);
    return SQLITE_OK;
  }

  private fileOf(id: number): InPlace {
    const file = this.open.get(id);
    if (!file) throw new Error('The file is closed');
    return file;
  }
}
