import { PGlite } from '@electric-sql/pglite';
import { pg_trgm } from '@electric-sql/pglite/contrib/pg_trgm';
import { pgcrypto } from '@electric-sql/pglite/contrib/pgcrypto';

import { join, sql, Sql } from './sql';
import type { Caller } from './tokens';

export type Row = Record<string, unknown>;

const LAST_BUILT_IN_TYPE = 4096;

/** What migrations may ask for; schema/5-jobs.sql stands in for them. */
const emptyExtensions = ['pg_cron', 'pg_net'];

/** Exit codes with which Postgres begins, refuses a statement and ends. */
const POSTGRES_CODES: unknown[] = [99, 100, 0];

/**
 * Postgres takes itself for a program of its own and sets the exit code of this
 * one, so that failed tests would pass for good ones and the other way round.
 */
async function keepExitCode<Result>(
  job: () => Promise<Result>,
): Promise<Result> {
  const { exitCode } = process;
  try {
    return await job();
  } finally {
    if (POSTGRES_CODES.includes(process.exitCode))
      process.exitCode = POSTGRES_CODES.includes(exitCode)
        ? undefined
        : exitCode;
  }
}

/**
 * The embedded Postgres. It has one connection, so everything here goes by one
 * rule: a text of SQL is a transaction. It runs whole or not at all, nobody
 * else's statement comes between, and the caller's role and claims, which are
 * set in its first statement, end with it.
 */
export class Database {
  private constructor(
    private readonly postgres: PGlite,
    private readonly stack: { value: number },
    private readonly stackAtRest = stack.value,
  ) {}

  static async open(folder: string): Promise<Database> {
    const postgres = await keepExitCode(() =>
      PGlite.create(folder, { extensions: { pgcrypto, pg_trgm } }),
    );
    for (const extension of emptyExtensions) {
      const path = `/pglite/share/postgresql/extension/${extension}`;
      postgres.Module.FS.writeFile(`${path}.control`, "default_version = '1'");
      postgres.Module.FS.writeFile(`${path}--1.sql`, '');
    }
    // Each answer copies this table, so lists of table rows are left out of it.
    for (const type of Object.keys(postgres.parsers))
      if (Number(type) > LAST_BUILT_IN_TYPE) delete postgres.parsers[type];
    // Its type leaves this out.
    const { ___stack_pointer: stack } = postgres.Module as unknown as {
      ___stack_pointer: { value: number };
    };
    const database = new Database(postgres, stack);
    await database.startSession();
    return database;
  }

  private async exec(text: string) {
    try {
      return await keepExitCode(() => this.postgres.exec(text));
    } catch (error) {
      // Each refused statement leaves a little behind on the stack: after some
      // thousands it is full, and Postgres never answers again.
      this.stack.value = this.stackAtRest;
      throw error;
    }
  }

  /** Settings as hosted connections have them; schema scripts may change them. */
  async startSession(): Promise<void> {
    await this.exec(
      `set timezone = 'UTC'; set search_path = public, extensions`,
    );
  }

  /** Answers the rows of the last statement. */
  async run<Answer = Row>(statements: Sql): Promise<Answer[]> {
    const results = await this.exec(statements.text);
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

  /** Statistics and free space for tables that have grown: nobody else does it. */
  async vacuum(): Promise<void> {
    const grown = await this.run<{ table: string }>(sql`
      select format('%I.%I', relnamespace::regnamespace, relname) as table
      from pg_class where relkind = 'r' and relpersistence <> 't'
        and pg_relation_size(oid) / 8192 > relpages * 1.2 + 4`);
    const tables = grown.map(({ table }) => table).join(', ');
    if (tables) await this.exec(`vacuum (analyze) ${tables}`);
  }

  /** Nobody makes another database here, and their patterns are half the files. */
  async dropTemplates(): Promise<void> {
    await this.run(sql`update pg_database set datistemplate = false`);
    await this.exec('drop database template0');
    await this.exec('drop database template1');
  }

  /** Every row of every table as a line of JSON, for those who look for leaks. */
  async dump(): Promise<string> {
    const tables = await this.run<{ table: string }>(sql`
      select format('%I.%I', schemaname, tablename) as table from pg_tables
      where schemaname not in ('pg_catalog', 'information_schema')`);
    const rows = tables.map(
      ({ table }) =>
        sql`select jsonb_build_object('table', ${table}, 'row', to_jsonb(t))::text as line
          from ${new Sql(table)} as t`,
    );
    const lines = await this.run<{ line: string }>(join(rows, ' union all '));
    return lines.map(({ line }) => line).join('\n');
  }

  close(): Promise<void> {
    return keepExitCode(() => this.postgres.close());
  }
}
