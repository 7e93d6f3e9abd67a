/*
 * Gives tests on Node the application's database interface, with libsql and real files in the
 * folder of the simulated phone. A statement waits for `leaveMemory`, then runs synchronously on
 * the native connection. Connections go through `inOneQueue`, and failures to open, copy or delete
 * through `withSqlErrors`. When the phone ends, open databases are closed as with a dead process.
 */
import { mkdirSync, renameSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { randomUUID } from 'node:crypto';
import { fileURLToPath } from 'node:url';

import Database from 'libsql';

import { leaveMemory, phone } from './phone.node';
import { withSqlErrors } from './sqlError';
import type { SqlDatabase, SqlValue } from './sqlite.types';
import { inOneQueue, type SqlConnection } from './sqliteQueue';
import { tuned } from './sqliteTuning';

const folder = join(phone.folder, 'SQLite');
/** Puts another file under an open database. */
const replaceContent = new WeakMap<SqlDatabase, (path: string) => void>();

/** Another step may end the application just before this one is taken. */
async function step<T>(job: () => T): Promise<T> {
  // The check must follow the wait, as the end may come during it. The promise then never settles,
  // so nothing in the ended application runs on from here.
  await leaveMemory();
  return phone.ended ? new Promise<never>(() => undefined) : job();
}

/**
 * Flags go in as 1 and 0, and come back as these numbers.
 */
const bound = (values: SqlValue[] = []) =>
  values.map((value) => (typeof value === 'boolean' ? Number(value) : value));

/** The binding hands out its own buffers, and a field nobody asked for. */
function plain(row: Record<string, unknown>) {
  delete row._metadata;
  for (const name in row) {
    const value = row[name];
    // A Buffer is a Uint8Array too, but of its own class, so it is copied into a plain one. An
    // ArrayBuffer only gets a view.
    if (Buffer.isBuffer(value) || value instanceof ArrayBuffer)
      row[name] = new Uint8Array(value);
  }
  return row;
}

function open(path: string): SqlDatabase {
  // Not a constant: a copy put in place opens a new connection, and the functions below must then
  // use that one.
  let native = new Database(path);
  let isOpen = true;
  const close = () => {
    // Both `closeAsync` and the end of the phone may come here; the second call does nothing.
    if (!isOpen) return;
    isOpen = false;
    // The binding closes only once its statements are gone, and so would keep
    // the file locked.
    if (native.inTransaction) native.exec('ROLLBACK');
    native.close();
  };
  // A dead process holds no files: the open transaction is rolled back.
  phone.atEnd?.push(close);

  const statements = new Map<string, Database.Statement>();
  function prepared(sql: string): Database.Statement {
    let statement = statements.get(sql);
    if (!statement) {
      statement = native.prepare(sql);
      // Emptied before the new one is added, so the statement in hand stays known. The 202nd
      // different text finds 201 and leaves one.
      if (statements.size > 200) statements.clear();
      statements.set(sql, statement);
    }
    return statement;
  }
  const all = <Row>(sql: string, values?: SqlValue[]) => {
    const rows = prepared(sql).all(...bound(values)) as Record<
      string,
      unknown
    >[];
    return rows.map(plain) as Row[];
  };

  const connection: SqlConnection = {
    databasePath: path,
    async runAsync(sql, values) {
      const result = await step(() => prepared(sql).run(...bound(values)));
      return {
        changes: result.changes,
        lastInsertRowId: Number(result.lastInsertRowid),
      };
    },
    // Reads all rows and keeps the first, so a writing statement with RETURNING has run to its
    // end.
    getFirstAsync: <Row>(sql: string, values?: SqlValue[]) =>
      step(() => all<Row>(sql, values)[0] ?? null),
    getAllAsync: <Row>(sql: string, values?: SqlValue[]) =>
      step(() => all<Row>(sql, values)),
    execAsync: (sql) => step(() => void native.exec(sql)),
    closeAsync: async () => close(),
  };
  const database = inOneQueue(connection);
  // The order matters: the file is let go before it is replaced, and prepared statements go with
  // the connection they belong to. The old -wal and -shm must be gone too, or SQLite could take
  // them for the new file's.
  replaceContent.set(database, (from) => {
    native.close();
    statements.clear();
    remove(path);
    renameSync(from, path);
    native = new Database(path);
  });
  return database;
}

function remove(path: string) {
  for (const ending of ['', '-wal', '-shm'])
    rmSync(path + ending, { force: true });
}

export const sqlite = withSqlErrors({
  async openDatabaseAsync(name, tuning) {
    await leaveMemory();
    mkdirSync(folder, { recursive: true });
    return tuned(open(join(folder, name)), tuning);
  },
  async openFileAsync(uri) {
    await leaveMemory();
    const path = fileURLToPath(uri);
    mkdirSync(dirname(path), { recursive: true });
    return open(path);
  },
  async copyDatabaseAsync(source, destination) {
    // Beside the destination, so that the later rename stays within one file system; the random
    // ending gives VACUUM INTO a file that doesn't exist yet.
    const copy = `${destination.databasePath}-${randomUUID()}`;
    // Quotes in the path are doubled for SQL: it's becomes it''s.
    await source.execAsync(`VACUUM INTO '${copy.replaceAll("'", "''")}'`);
    await step(() => replaceContent.get(destination)?.(copy));
  },
  async deleteDatabaseAsync(name) {
    await leaveMemory();
    remove(join(folder, name));
  },
});
