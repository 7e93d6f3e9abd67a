import * as SQLite from 'expo-sqlite';

import { keptStatements } from './keptStatements';
import { withSqlErrors } from './sqlError';
import type { SqlDatabase, SqlValue } from './sqlite.types';
import { inOneQueue, type SqlConnection } from './sqliteQueue';
import { tuned } from './sqliteTuning';

const opened = new WeakMap<SqlDatabase, SQLite.SQLiteDatabase>();

function wrap(native: SQLite.SQLiteDatabase): SqlDatabase {
  // The script waits for the database's thread at each step.
  const withStatement = keptStatements({
    prepare: (sql) => native.prepareAsync(sql),
    finalize: (statement: SQLite.SQLiteStatement) => statement.finalizeAsync(),
  });
  const connection: SqlConnection = {
    databasePath: native.databasePath,
    runAsync: (sql, values = []) =>
      withStatement(sql, async (statement) => {
        const result = await statement.executeAsync(values);
        // To its end, should it answer with rows.
        await result.getAllAsync();
        const { changes, lastInsertRowId } = result;
        return { changes, lastInsertRowId };
      }),
    getFirstAsync: <Row>(sql: string, values: SqlValue[] = []) =>
      withStatement(sql, async (statement) => {
        const result = await statement.executeAsync<Row>(values);
        // Fewer steps than for the first one alone, and nobody asks for one of many.
        const [row] = await result.getAllAsync();
        return row ?? null;
      }),
    getAllAsync: <Row>(sql: string, values: SqlValue[] = []) =>
      withStatement(sql, async (statement) => {
        const result = await statement.executeAsync<Row>(values);
        return result.getAllAsync();
      }),
    execAsync: (sql) => native.execAsync(sql),
    closeAsync: () => native.closeAsync(),
  };
  const database = inOneQueue(connection);
  opened.set(database, native);
  return database;
}

function nativeOf(database: SqlDatabase): SQLite.SQLiteDatabase {
  const native = opened.get(database);
  if (!native) throw new Error('Not a database of this module');
  return native;
}

/** Beside every other connection to the same file. */
function openAlone(place: string): Promise<SQLite.SQLiteDatabase> {
  const nameAt = place.lastIndexOf('/') + 1;
  const options = { useNewConnection: true };
  const [folder, name] = [place.slice(0, nameAt), place.slice(nameAt)];
  return SQLite.openDatabaseAsync(name, options, folder);
}

/** The binding refuses to delete what isn't there. */
async function deleteFile(name: string): Promise<void> {
  try {
    await SQLite.deleteDatabaseAsync(name);
  } catch (error) {
    if (!/not found|no such/i.test(String(error))) throw error;
  }
}

export const sqlite = withSqlErrors({
  openDatabaseAsync: async (name, tuning) =>
    tuned(wrap(await SQLite.openDatabaseAsync(name)), tuning),
  openFileAsync: async (uri) => wrap(await openAlone(uri)),
  async copyDatabaseAsync(source, destination) {
    const reader = await openAlone(source.databasePath);
    try {
      await SQLite.backupDatabaseAsync({
        sourceDatabase: reader,
        destDatabase: nativeOf(destination),
      });
    } finally {
      await reader.closeAsync();
    }
  },
  async deleteDatabaseAsync(name) {
    // The binding deletes one file. It refuses while the database is open, so
    // that one comes first; a log that a lost process left holds texts as well.
    for (const ending of ['', '-wal', '-shm', '-journal'])
      await deleteFile(name + ending);
  },
});
