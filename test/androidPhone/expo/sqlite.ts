/*
 * Runs the calls of Expo's SQLite module on real files through libsql. Database objects of the
 * script hold a `Connection`, which those with the same path share unless one asks for its own;
 * `users` counts them, and the last to close ends it. A statement is prepared into an object that
 * the script supplies, then `run` fetches all its rows, and `step` and `getAll` take what is left
 * of them.
 */
import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';

import Database from 'libsql';

import type { Asked } from '../asked';
import type { Answers } from './answers';

type Value = string | number | bigint | boolean | null | ArrayBuffer | Buffer;
type Row = Value[];
/**
 * `db` is replaced during a backup, so holders keep this object and read `db` from it at each use.
 */
type Connection = { path: string; db: Database.Database; users: number };
type NativeDatabase = { connection: Connection };
type NativeStatement = { statement: Database.Statement; rows: Row[] };

const handed = (value: Value) => {
  // Copied because a Buffer can be a window into a larger ArrayBuffer; the copy's buffer holds
  // exactly the value's bytes.
  if (Buffer.isBuffer(value)) return new Uint8Array(value).buffer;
  return typeof value === 'bigint' ? Number(value) : value;
};

function removeDatabase(path: string): void {
  // SQLite keeps its log and shared memory beside the file. Left behind, they could be taken for
  // those of the next database at this path; `force` accepts that they may not exist.
  for (const ending of ['', '-wal', '-shm'])
    rmSync(path + ending, { force: true });
}

/** Android's ExpoSQLite, by another binding to the same engine. */
export function sqlite(
  folder: string,
  atEnd: (() => void)[],
  asked: Asked,
): Answers {
  const open = new Set<Connection>();
  // Goes through connections, not databases, so one that was swapped by a backup is closed in its
  // present form.
  atEnd.push(() => {
    for (const { db } of open) {
      if (db.inTransaction) db.exec('ROLLBACK');
      db.close();
    }
  });

  const pathOf = (place: string) =>
    place.startsWith('file:') ? fileURLToPath(place) : place;
  const connectionTo = (path: string) =>
    [...open].find((each) => each.path === path);

  function connect(path: string, isAlone: boolean): Connection {
    // Two shared openings of one path give `users` 2: the first close lowers it to 1 and leaves
    // the database open, the second closes it.
    let connection = isAlone ? undefined : connectionTo(path);
    if (connection) connection.users += 1;
    else {
      mkdirSync(dirname(path), { recursive: true });
      connection = { path, db: new Database(path), users: 1 };
      open.add(connection);
    }
    return connection;
  }

  return {
    constants: { defaultDatabaseDirectory: folder, bundledExtensions: {} },
    functions: {
      deleteDatabase(path: string) {
        // Connections opened with `useNewConnection` are in `open` too, so they also prevent the
        // deletion.
        if (connectionTo(path)) throw new Error(`'${path}' is currently open`);
        if (!existsSync(path)) throw new Error(`Database '${path}' not found`);
        rmSync(path); // This file alone, as on the phone.
      },
      ensureDatabasePathExists: (path: string) =>
        void mkdirSync(dirname(pathOf(path)), { recursive: true }),
      backupDatabase(
        { connection }: NativeDatabase,
        _to: string,
        source: NativeDatabase,
      ) {
        // `VACUUM INTO` needs a target that is not in use, hence the random name. The copy lies
        // beside the destination, so the rename stays within one folder. The destination is closed
        // and its files removed before the copy takes their place, and the new `db` then serves
        // everyone who shares this connection.
        const copy = `${connection.path}-${randomUUID()}`;
        source.connection.db.exec(`VACUUM INTO '${copy}'`);
        connection.db.close();
        removeDatabase(connection.path);
        renameSync(copy, connection.path);
        connection.db = new Database(connection.path);
      },
    },
    classes: {
      NativeDatabase: {
        construct(
          self: NativeDatabase,
          place: string,
          { useNewConnection = false }: { useNewConnection?: boolean },
        ) {
          self.connection = connect(pathOf(place), useNewConnection);
        },
        functions: {
          isInTransaction: ({ connection }: NativeDatabase) =>
            connection.db.inTransaction,
          close({ connection }: NativeDatabase) {
            connection.users -= 1;
            if (connection.users > 0) return;
            open.delete(connection);
            connection.db.close();
          },
          exec({ connection }: NativeDatabase, sql: string) {
            asked.database += 1;
            connection.db.exec(sql);
          },
          prepare(
            { connection }: NativeDatabase,
            self: NativeStatement,
            sql: string,
          ) {
            self.statement = connection.db.prepare(sql);
            // Rows come as arrays in column order, which `run`, `step` and `getAll` rely on; this
            // is asked only of statements that return rows.
            if (self.statement.reader) self.statement.raw();
          },
        },
      },
      NativeStatement: {
        functions: {
          run(
            self: NativeStatement,
            { connection }: NativeDatabase,
            values: Record<string, Value>,
            bytes: Record<string, ArrayBuffer>,
            isList: boolean,
          ) {
            asked.database += 1;
            const all = { ...values };
            // Binary values arrive apart from the others and join them under their own keys.
            for (const [key, value] of Object.entries(bytes))
              all[key] = Buffer.from(value);
            // The binding expects names without their prefix, so `$id` becomes `id`.
            const named = Object.entries(all).map(([key, value]) => [
              key.replace(/^[:@$]/, ''),
              value,
            ]);
            // Whole-number keys are listed in ascending order whatever the order of insertion:
            // with 0 and 2 in `values` and 1 in `bytes`, the list is still 0, 1, 2.
            const given = isList
              ? Object.values(all)
              : [Object.fromEntries(named)];
            self.rows = self.statement.all(...given) as Row[];
            // Both numbers belong to the connection, so they are read straight after the
            // statement, before another one can change them. A mere query leaves them as they
            // were.
            const [changes, lastInsertRowId] = connection.db
              .prepare('SELECT changes(), last_insert_rowid()')
              .raw()
              .get() as number[];
            // The first row leaves the list here: of three rows, this returns the first and a
            // following `getAll` gives the other two.
            const firstRowValues = (self.rows.shift() ?? []).map(handed);
            return { changes, lastInsertRowId, firstRowValues };
          },
          step: ({ rows }: NativeStatement) =>
            rows.shift()?.map(handed) ?? null,
          // `splice(0)` empties the list, so a second call gives no rows until the statement runs
          // again.
          getAll: ({ rows }: NativeStatement) =>
            rows.splice(0).map((row) => row.map(handed)),
          getColumnNames: ({ statement }: NativeStatement) =>
            statement.columns().map(({ name }) => name),
        },
      },
    },
  };
}
