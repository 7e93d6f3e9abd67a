import { PGlite } from '@electric-sql/pglite';
import { pg_trgm } from '@electric-sql/pglite/contrib/pg_trgm';
import { pgcrypto } from '@electric-sql/pglite/contrib/pgcrypto';

import { sql, type Sql } from './sql';
import type { Caller } from './tokens';

export type Row = Record<string, unknown>;

/**
 * The embedded Postgres. It has one connection, so everything here goes by one
 * rule: a text of SQL is a transaction. It runs whole or not at all, nobody
 * else's statement comes between, and the caller's role and claims, which are
 * set in its first statement, end with it.
 */
export class Database {
  private constructor(private readonly postgres: PGlite) {}

  static async open(folder: string): Promise<Database> {
    const postgres = await PGlite.create(folder, {
      extensions: { pgcrypto, pg_trgm },
    });
    const database = new Database(postgres);
    await database.startSession();
    return database;
  }

  /** Settings as hosted connections have them; schema scripts may change them. */
  async startSession(): Promise<void> {
    await this.postgres.exec(
      `set timezone = 'UTC'; set search_path = public, extensions`,
    );
  }

  /** Answers the rows of the last statement. */
  async run<Answer = Row>(statements: Sql): Promise<Answer[]> {
    const results = await this.postgres.exec(statements.text);
    return (results.at(-1)?.rows ?? []) as Answer[];
  }

  /** The same with the rights of a caller: row security holds. */
  runAs<Answer = Row>(caller: Caller, statements: Sql): Promise<Answer[]> {
    return this.run<Answer>(
      sql`select set_config('request.jwt.claims', ${caller.claims}, true),
                 set_config('role', ${caller.role}, true);
          ${statements}`,
    );
  }

  /** Calls back after the transaction that called `pg_notify`. */
  async listen(channel: string, notified: () => void): Promise<void> {
    await this.postgres.listen(channel, notified);
  }

  /** Offers an extension that is written in SQL alone. */
  offerExtension(extension: string, version: string, script: string): void {
    const files = this.postgres.Module.FS;
    const path = `/pglite/share/postgresql/extension/${extension}`;
    files.writeFile(
      `${path}.control`,
      `default_version = '${version}'\nrelocatable = false\n`,
    );
    files.writeFile(`${path}--${version}.sql`, script);
  }

  close(): Promise<void> {
    return this.postgres.close();
  }
}
