export type SqlValue = string | number | boolean | null | Uint8Array;

export type SqlResult = { changes: number; lastInsertRowId: number };

/** What statements run on: the database itself, or one open transaction. */
export interface SqlRunner {
  runAsync(sql: string, values?: SqlValue[]): Promise<SqlResult>;
  getFirstAsync<Row>(sql: string, values?: SqlValue[]): Promise<Row | null>;
  getAllAsync<Row>(sql: string, values?: SqlValue[]): Promise<Row[]>;
  /** Several statements without values. */
  execAsync(sql: string): Promise<void>;
}

/**
 * One connection. Writes and transactions wait in one queue, so that nobody's
 * write becomes part of somebody else's transaction. Reads need no turn.
 */
export interface SqlDatabase extends SqlRunner {
  readonly databasePath: string;
  /**
   * Commits when the job is done, rolls back when it fails. The job works with
   * the handle it is given and nothing else: a write through the database
   * itself would wait for the very transaction that it is part of.
   */
  withTransactionAsync<T>(job: (tx: SqlRunner) => Promise<T>): Promise<T>;
  closeAsync(): Promise<void>;
}

export interface Sqlite {
  /** Loads what a browser needs for it, and takes no file yet. */
  warmUp?(): void;
  /**
   * Opens or makes the file with this name in the database folder. `tuning`: what
   * is set before anybody uses it, though it also works without.
   */
  openDatabaseAsync(name: string, tuning?: string): Promise<SqlDatabase>;
  /** A database in a file of the application, which is whole once it is closed. */
  openFileAsync(uri: string): Promise<SqlDatabase>;
  /**
   * Puts the source's content in the place of the destination's, by a single step:
   * whatever ends it before leaves that as it was. One of the two is in a file of
   * its own. The source can be used meanwhile.
   */
  copyDatabaseAsync(
    source: SqlDatabase,
    destination: SqlDatabase,
  ): Promise<void>;
  /** Removes the file and its companions; a missing one is no error. */
  deleteDatabaseAsync(name: string): Promise<void>;
}
