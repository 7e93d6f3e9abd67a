/** Runs beside the page: SQLite, with its files in the browser's private storage. */
import { AccessHandlePoolVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/AccessHandlePoolVFS';
import { MemoryVFS } from '../../node_modules/expo-sqlite/web/wa-sqlite/MemoryVFS';
import {
  Factory,
  SQLITE_OPEN_CREATE,
  SQLITE_OPEN_READWRITE,
  SQLITE_ROW,
} from '../../node_modules/expo-sqlite/web/wa-sqlite/sqlite-api';
import loadSqlite from '../../node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite';
import program from '../../node_modules/expo-sqlite/web/wa-sqlite/wa-sqlite.wasm';
import { keptStatements } from './keptStatements';
import type { SqlValue } from './sqlite.types';

const FOLDER = 'expo-sqlite';
const MEMORY = 'memory';

const ASK_AGAIN_MS = 5;
/** How browsers say that somebody has the file open. */
const IS_TAKEN = ['NoModificationAllowedError', 'InvalidStateError'];

type FileHandle = { createSyncAccessHandle(): Promise<unknown> };

/**
 * The former page's SQLite ends later than the page, and the files are asked for
 * only once. Whoever doesn't get them then can't open them until the next start.
 */
function waitForTakenFiles(): void {
  const handles = FileSystemFileHandle.prototype as unknown as FileHandle;
  const take = handles.createSyncAccessHandle;
  handles.createSyncAccessHandle = async function (this: FileHandle) {
    for (;;)
      try {
        return await take.call(this);
      } catch (error) {
        if (!(error instanceof Error && IS_TAKEN.includes(error.name)))
          throw error;
        await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS));
      }
  };
}
waitForTakenFiles();

/** Tries again at the next call when it has failed. */
function once<T>(make: () => Promise<T>): () => Promise<T> {
  let made: Promise<T> | undefined;
  return () =>
    (made ??= make().catch((error: unknown) => {
      made = undefined;
      throw error;
    }));
}

const load = once(async () => {
  const module = await loadSqlite({ locateFile: () => program });
  const sqlite = Factory(module);
  sqlite.vfs_register(await MemoryVFS.create(MEMORY, module), false);
  return { module, sqlite };
});

/** From here on no other window can open them. */
const takeFiles = once(async () => {
  const { module, sqlite } = await load();
  const files = await AccessHandlePoolVFS.create(FOLDER, module);
  sqlite.vfs_register(files, true);
  return files;
});

type Connection = {
  database: number;
  path: string | null;
  /** Those that opened the same file have one connection. */
  users: number;
  withStatement: ReturnType<typeof keptStatements<number>>;
};
const connections = new Map<number, Connection>();
let lastId = 0;

function connectionOf(id: number): Connection {
  const connection = connections.get(id);
  if (!connection) throw new Error('The connection is not open');
  return connection;
}

async function prepare(database: number, sql: string): Promise<number> {
  const { sqlite } = await load();
  const options = { unscoped: true };
  for await (const statement of sqlite.statements(database, sql, options))
    return statement;
  throw new Error('There is no statement');
}

async function connect(path: string | null): Promise<number> {
  const { sqlite } = await load();
  const database = await sqlite.open_v2(
    path ?? ':memory:',
    SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE,
    path === null ? MEMORY : FOLDER,
  );
  lastId += 1;
  const withStatement = keptStatements({
    prepare: (sql) => prepare(database, sql),
    finalize: (statement: number) => sqlite.finalize(statement),
  });
  connections.set(lastId, { database, path, users: 1, withStatement });
  return lastId;
}

async function disconnect(id: number): Promise<void> {
  const { sqlite } = await load();
  const { database } = connectionOf(id);
  connections.delete(id);
  for (let next; (next = sqlite.next_stmt(database, null));)
    await sqlite.finalize(next);
  await sqlite.close(database);
}

const connectionTo = (path: string) =>
  [...connections].find(([, connection]) => connection.path === path);

/** A number would otherwise be bound as a fraction when it needs more than 32 bits. */
const bound = (value: SqlValue) =>
  Number.isSafeInteger(value) ? BigInt(value as number) : value;

const work = {
  async open(path: string): Promise<number> {
    await takeFiles();
    const [known, connection] = connectionTo(path) ?? [];
    if (known !== undefined && connection) {
      connection.users += 1;
      return known;
    }
    const id = await connect(path);
    // A write-ahead log needs memory that connections share, which a browser
    // hasn't, or a connection that is alone with its file.
    await work.exec(id, 'PRAGMA locking_mode = EXCLUSIVE');
    return id;
  },

  async openImage(image: Uint8Array): Promise<number> {
    const { sqlite } = await load();
    const id = await connect(null);
    sqlite.deserialize(connectionOf(id).database, 'main', image);
    return id;
  },

  async close(id: number): Promise<void> {
    const connection = connectionOf(id);
    connection.users -= 1;
    if (connection.users === 0) await disconnect(id);
  },

  async delete(path: string): Promise<void> {
    const files = await takeFiles();
    const [id] = connectionTo(path) ?? [];
    if (id !== undefined) await disconnect(id);
    for (const ending of ['', '-wal', '-journal'])
      files.jDelete(path + ending, 0);
  },

  /** The rows' values stand one after another: objects cost more on their way. */
  async query(id: number, sql: string, given: SqlValue[] = []) {
    const { sqlite } = await load();
    const { database, withStatement } = connectionOf(id);
    return withStatement(sql, async (statement) => {
      sqlite.bind_collection(statement, given.map(bound));
      const values = [];
      while ((await sqlite.step(statement)) === SQLITE_ROW)
        values.push(...sqlite.row(statement));
      const result = {
        columns: sqlite.column_names(statement),
        values,
        changes: sqlite.changes(database),
        lastInsertRowId: Number(sqlite.last_insert_rowid(database)),
      };
      await sqlite.reset(statement);
      sqlite.clear_bindings(statement);
      return result;
    });
  },

  async exec(id: number, sql: string): Promise<void> {
    const { sqlite } = await load();
    await sqlite.exec(connectionOf(id).database, sql);
  },

  async serialize(id: number): Promise<Uint8Array<ArrayBuffer>> {
    const { sqlite } = await load();
    const image = sqlite.serialize(connectionOf(id).database, 'main');
    if (!image) throw new Error('The database is empty');
    return image;
  },

  async copy(from: number, to: number): Promise<void> {
    const { sqlite } = await load();
    const [source, destination] = [connectionOf(from), connectionOf(to)];
    await sqlite.backup(destination.database, 'main', source.database, 'main');
  },
};

export type SqliteWork = typeof work;
export type SqliteOrder = {
  id: number;
  name: keyof SqliteWork;
  values: unknown[];
};
export type SqliteAnswer =
  { id: number; result: unknown } | { id: number; error: unknown };

const answer = (given: SqliteAnswer, handOver: Transferable[] = []) =>
  self.postMessage(given, { transfer: handOver });

async function run({ id, name, values }: SqliteOrder): Promise<void> {
  try {
    const job = work[name] as (...values: unknown[]) => Promise<unknown>;
    const result = await job(...values);
    const isImage = result instanceof Uint8Array;
    answer({ id, result }, isImage ? [result.buffer] : []);
  } catch (error) {
    answer({ id, error });
  }
}

// Whoever needs it first learns why it failed.
let last: Promise<unknown> = load().catch(() => undefined);
self.onmessage = ({ data }: MessageEvent<SqliteOrder>) => {
  last = last.then(() => run(data));
};
