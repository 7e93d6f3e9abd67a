/** What is used of SQLite for browsers, which has no types of its own. */

declare module '*/wa-sqlite/wa-sqlite' {
  export type SqliteModule = {
    cwrap(
      name: string,
      result: 'number',
      values: ('number' | 'string')[],
    ): (...values: (number | string)[]) => number;
  };
  export default function load(options: {
    locateFile: () => string;
  }): Promise<SqliteModule>;
}

declare module '*/wa-sqlite/wa-sqlite.wasm' {
  const address: string;
  export default address;
}

declare module '*/wa-sqlite/sqlite-api' {
  type Value = string | number | bigint | boolean | null | Uint8Array;

  export type SqliteApi = {
    vfs_register(files: object, isDefault: boolean): void;
    open_v2(path: string, flags: number, files: string): Promise<number>;
    close(database: number): Promise<void>;
    exec(database: number, sql: string): Promise<void>;
    statements(
      database: number,
      sql: string,
      options: { unscoped: boolean },
    ): AsyncIterable<number>;
    next_stmt(database: number, after: number | null): number;
    bind_collection(statement: number, values: Value[]): void;
    clear_bindings(statement: number): void;
    step(statement: number): Promise<number>;
    row(statement: number): (string | number | bigint | null | Uint8Array)[];
    column_names(statement: number): string[];
    reset(statement: number): Promise<void>;
    finalize(statement: number): Promise<void>;
    changes(database: number): number;
    last_insert_rowid(database: number): number | bigint;
  };
  export function Factory(module: object): SqliteApi;
  export const SQLITE_OK: number;
  export const SQLITE_BUSY: number;
  export const SQLITE_ROW: number;
  export const SQLITE_DONE: number;
  export const SQLITE_FULL: number;
  export const SQLITE_OPEN_CREATE: number;
  export const SQLITE_OPEN_READWRITE: number;
}

declare module '*/wa-sqlite/AccessHandlePoolVFS' {
  export class AccessHandlePoolVFS {
    constructor(folder: string, module: object);
    isReady(): Promise<boolean>;
    jDelete(path: string, syncFolder: number): number;
    jWrite(id: number, from: Uint8Array, at: number): number;
  }
}

declare module '*/wa-sqlite/FacadeVFS' {
  export class FacadeVFS {
    constructor(name: string, module: object);
  }
}

declare module '*/wa-sqlite/sqlite-constants' {
  export const SQLITE_OK: number;
  export const SQLITE_CANTOPEN: number;
  export const SQLITE_FULL: number;
  export const SQLITE_IOERR_SHORT_READ: number;
  export const SQLITE_IOERR_WRITE: number;
}
