import { diskFull, isFull } from './disk';
import { type Breakdown, Postgres } from './postgres';
import { join, sql, Sql } from './sql';
import type { Caller } from './tokens';

export type Row = Record<string, unknown>;

/** Settings as hosted connections have them; schema scripts may change them. */
const SESSION = `set timezone = 'UTC'; set search_path = public, extensions`;

/** How Postgres says that the disk is full. */
const DISK_FULL = '53100';

/**
 * The embedded Postgres. It has one connection, so everything here goes by one
 * rule: a text of SQL is a transaction. It runs whole or not at all, nobody
 * else's statement comes between, and the caller's role and claims, which are
 * set in its first statement, end with it.
 */
export class Database {
  private readonly listeners = new Map<string, () => void>();
  private readonly restarted: (() => void)[] = [];
  private last: Promise<unknown> = Promise.resolve();
  private isClosed = false;

  private constructor(
    private readonly folder: string,
    private readonly log: (line: string) => void,
    private postgres: Postgres,
  ) {}

  static async open(
    folder: string,
    log: (line: string) => void = () => undefined,
  ): Promise<Database> {
    const database = new Database(folder, log, await Postgres.open(folder));
    await database.startSession();
    return database;
  }

  /** None may wait inside of a Postgres that breaks down at the one before. */
  private inTurn<Result>(job: () => Promise<Result>): Promise<Result> {
    const result = this.last.then(job);
    this.last = result.catch(() => undefined);
    return result;
  }

  private exec(text: string) {
    return this.inTurn(async () => {
      const { breakdown } = this.postgres;
      if (breakdown && !this.isClosed) await this.restart(breakdown);
      try {
        return await this.postgres.exec(text);
      } catch (error) {
        const { code } = error as { code?: string };
        const isBroken = this.postgres.breakdown !== undefined;
        if (code === DISK_FULL || (isBroken && isFull(this.folder)))
          this.log(diskFull(this.folder).message);
        throw error;
      }
    });
  }

  /** Goes on from what lies on the disk. */
  private async restart({ message }: Breakdown): Promise<void> {
    if (isFull(this.folder)) throw diskFull(this.folder);
    this.log(`The database starts anew: ${message}`);
    await this.postgres.close();
    const postgres = await Postgres.open(this.folder);
    await postgres.exec(SESSION);
    for (const [channel, notified] of this.listeners)
      await postgres.listen(channel, notified);
    this.postgres = postgres;
    for (const callBack of [...this.listeners.values(), ...this.restarted])
      callBack();
  }

  /** Calls back when tables that aren't kept on the disk have been emptied. */
  onRestart(callBack: () => void): void {
    this.restarted.push(callBack);
  }

  async startSession(): Promise<void> {
    await this.exec(SESSION);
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
    this.listeners.set(channel, notified);
    await this.inTurn(() => this.postgres.listen(channel, notified));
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
    this.isClosed = true;
    return this.inTurn(() => this.postgres.close());
  }
}
