import type { Sqlite, SqlDatabase, SqlValue } from './sqlite.types';
import { inOneQueue, type SqlConnection } from './sqliteQueue';
import type { SqliteAnswer, SqliteOrder, SqliteWork } from './sqliteWorker';

type Waiting = { resolve(result: unknown): void; reject(error: unknown): void };

const waiting = new Map<number, Waiting>();
let lastId = 0;
let worker: Worker | undefined;

function startWorker(): Worker {
  const started = new Worker(new URL('./sqliteWorker', window.location.href));
  started.onmessage = ({ data }: MessageEvent<SqliteAnswer>) => {
    const { resolve, reject } = waiting.get(data.id) ?? {};
    waiting.delete(data.id);
    if ('error' in data) reject?.(data.error);
    else resolve?.(data.result);
  };
  // It didn't load: whoever asks next tries with another one.
  started.onerror = ({ message }) => {
    started.terminate();
    worker = undefined;
    for (const { reject } of waiting.values()) reject(new Error(message));
    waiting.clear();
  };
  return started;
}

/** One message there and one back, since each waits for what the page is doing. */
function ask<Name extends keyof SqliteWork>(
  name: Name,
  ...values: Parameters<SqliteWork[Name]>
): ReturnType<SqliteWork[Name]> {
  const answer = new Promise((resolve, reject) => {
    worker ??= startWorker();
    lastId += 1;
    waiting.set(lastId, { resolve, reject });
    worker.postMessage({ id: lastId, name, values } satisfies SqliteOrder);
  });
  // The worker answers with what its function of this name returns.
  return answer as ReturnType<SqliteWork[Name]>;
}

async function rowsOf<Row>(id: number, sql: string, given?: SqlValue[]) {
  const { columns, values } = await ask('query', id, sql, given);
  const rows: Row[] = [];
  for (let start = 0; start < values.length; start += columns.length) {
    const row: Record<string, unknown> = {};
    for (const [index, name] of columns.entries())
      row[name] = values[start + index];
    rows.push(row as Row);
  }
  return rows;
}

const idOf = new WeakMap<SqlDatabase, number>();

function wrap(id: number, databasePath: string): SqlDatabase {
  const getAllAsync = <Row>(sql: string, values?: SqlValue[]) =>
    rowsOf<Row>(id, sql, values);
  const connection: SqlConnection = {
    databasePath,
    async runAsync(sql, values) {
      const result = await ask('query', id, sql, values);
      const { changes, lastInsertRowId } = result;
      return { changes, lastInsertRowId };
    },
    async getFirstAsync<Row>(sql: string, values?: SqlValue[]) {
      const [row] = await getAllAsync<Row>(sql, values);
      return row ?? null;
    },
    getAllAsync,
    execAsync: (sql) => ask('exec', id, sql),
    serializeAsync: () => ask('serialize', id),
    closeAsync: () => ask('close', id),
  };
  const database = inOneQueue(connection);
  idOf.set(database, id);
  return database;
}

function connectionOf(database: SqlDatabase): number {
  const id = idOf.get(database);
  if (id === undefined) throw new Error('Not a database of this module');
  return id;
}

export const sqlite: Sqlite = {
  warmUp() {
    worker ??= startWorker();
  },
  openDatabaseAsync: async (name) => wrap(await ask('open', name), name),
  deserializeDatabaseAsync: async (image) =>
    wrap(await ask('openImage', image), ':memory:'),
  copyDatabaseAsync: async (source, destination) =>
    ask('copy', connectionOf(source), connectionOf(destination)),
  deleteDatabaseAsync: (name) => ask('delete', name),
};
