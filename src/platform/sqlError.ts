import type { Sqlite } from './sqlite.types';

/** What the database failed with, in its own words: for the makers, not for people. */
export class SqlError extends Error {}

/** Passes a failure of the binding on. It keeps its words, which reports sort by. */
export function throwSqlError(cause: unknown): never {
  if (cause instanceof SqlError) throw cause;
  const message = cause instanceof Error ? cause.message : String(cause);
  throw new SqlError(message, { cause });
}

/** What fails before a connection is there, or beside it. */
export const withSqlErrors = (binding: Sqlite): Sqlite => ({
  ...binding,
  openDatabaseAsync: (name, tuning) =>
    binding.openDatabaseAsync(name, tuning).catch(throwSqlError),
  openFileAsync: (uri) => binding.openFileAsync(uri).catch(throwSqlError),
  copyDatabaseAsync: (source, destination) =>
    binding.copyDatabaseAsync(source, destination).catch(throwSqlError),
  deleteDatabaseAsync: (name) =>
    binding.deleteDatabaseAsync(name).catch(throwSqlError),
});
