import * as SQLite from 'expo-sqlite';

import { keptStatements } from './keptStatements';
import type { Sqlite, SqlDatabase, SqlValue } from './sqlite.types';
import { inOneQueue, type SqlConnection } from './sqliteQueue';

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
    serializeAsync: () => native.serializeAsync(),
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

/** The binding refuses to delete what isn't there. */
async function deleteFile(name: string): Promise<void> {
  try {
    await SQLite.deleteDatabaseAsync(name);
  } catch (error) {
    if (!/not found|no such/i.test(String(error))) throw error;
  }
}

export const sqlite: Sqlite = {
  openDatabaseAsync: async (name) => wrap(await SQLite.openDatabaseAsync(name)),
  deserializeDatabaseAsync: async (image) =>
    wrap(await SQLite.deserializeDatabaseAsync(image)),
  copyDatabaseAsync: (source, destination) =>
    SQLite.backupDatabaseAsync({
      sourceDatabase: nativeOf(source),
      destDatabase: nativeOf(destination),
    }),
  async deleteDatabaseAsync(name) {
    // The binding deletes one file. It refuses while the database is open, so
    // that one comes first; a log that a lost process left holds texts as well.
    for (const ending of ['', '-wal', '-shm', '-journal'])
      await deleteFile(name + ending);
  },
};
