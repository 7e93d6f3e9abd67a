/** What is used of SQLite for browsers, which has no types of its own. */

declare module '*/wa-sqlite/wa-sqlite' {
  export type SqliteModule = { readonly __brand: 'SqliteModule' };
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
    serialize(database: number, schema: string): Uint8Array<ArrayBuffer> | null;
    deserialize(database: number, schema: string, image: Uint8Array): void;
    backup(
      destination: number,
      destinationSchema: string,
      source: number,
      sourceSchema: string,
    ): Promise<void>;
  };
  export function Factory(module: object): SqliteApi;
  export const SQLITE_ROW: number;
  export const SQLITE_OPEN_CREATE: number;
  export const SQLITE_OPEN_READWRITE: number;
}

declare module '*/wa-sqlite/AccessHandlePoolVFS' {
  export class AccessHandlePoolVFS {
    static create(folder: string, module: object): Promise<AccessHandlePoolVFS>;
    jDelete(path: string, syncFolder: number): number;
  }
}

declare module '*/wa-sqlite/MemoryVFS' {
  export class MemoryVFS {
    static create(name: string, module: object): Promise<MemoryVFS>;
  }
}
