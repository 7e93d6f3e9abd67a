import * as SQLite from 'expo-sqlite';

import type { Sqlite, SqlDatabase } from './sqlite.types';
import { inOneQueue, type SqlConnection } from './sqliteQueue';

const opened = new WeakMap<SqlDatabase, SQLite.SQLiteDatabase>();

function wrap(native: SQLite.SQLiteDatabase): SqlDatabase {
  const connection: SqlConnection = {
    databasePath: native.databasePath,
    runAsync: (sql, values = []) => native.runAsync(sql, values),
    getFirstAsync: (sql, values = []) => native.getFirstAsync(sql, values),
    getAllAsync: (sql, values = []) => native.getAllAsync(sql, values),
    getEachAsync: (sql, values = []) => native.getEachAsync(sql, values),
    execAsync: (sql) => native.execAsync(sql),
    serializeAsync: () => native.serializeAsync(),
    closeAsync: () => native.closeAsync(),
    async prepareAsync(sql) {
      const statement = await native.prepareAsync(sql);
      return {
        async executeAsync<Row>(values = []) {
          const result = await statement.executeAsync<Row>(values);
          return result.getAllAsync();
        },
        finalizeAsync: () => statement.finalizeAsync(),
      };
    },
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

/** Phone and browser: the same binding, in the browser through a worker. */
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
