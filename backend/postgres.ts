import { PGlite, type Results } from '@electric-sql/pglite';
import { pg_trgm } from '@electric-sql/pglite/contrib/pg_trgm';
import { pgcrypto } from '@electric-sql/pglite/contrib/pgcrypto';

const LAST_BUILT_IN_TYPE = 4096;

/** What migrations may ask for; schema/5-jobs.sql stands in for them. */
const emptyExtensions = ['pg_cron', 'pg_net'];

/** With which exit code Postgres leaves a statement that it refuses. */
const REFUSED = 100;
/** The others are those with which it begins and ends. */
const POSTGRES_CODES: unknown[] = [99, REFUSED, 0];

/** What its type leaves out. */
type Engine = PGlite['Module'] & { ___stack_pointer: { value: number } };

/**
 * Postgres broke down at a statement: nothing of that is kept, and everything
 * that was confirmed before lies on the disk.
 */
export class Breakdown extends Error {
  /** As Postgres names it: something nested too deeply, or any other end. */
  readonly code: string;

  constructor(cause: unknown) {
    const tooDeep = cause instanceof RangeError;
    super(tooDeep ? 'stack depth limit exceeded' : 'the database broke down', {
      cause,
    });
    this.code = tooDeep ? '54001' : '57P02';
  }
}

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

/** One run of the embedded Postgres, until it is closed or breaks down. */
export class Postgres {
  /** Why nothing works here any more. */
  breakdown?: Breakdown;

  private constructor(
    private readonly postgres: PGlite,
    private readonly engine = postgres.Module as Engine,
    private readonly stackAtRest = engine.___stack_pointer.value,
  ) {
    this.noticeBreakdown();
  }

  static async open(folder: string): Promise<Postgres> {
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
    return new Postgres(postgres);
  }

  /**
   * The package passes over whatever it doesn't know: after a breakdown it would
   * ask for ever, or go on in the transaction and with the rights of the
   * statement that was broken off. A refusal that fails is its one way out.
   */
  private noticeBreakdown(): void {
    const { engine } = this;
    const { _PostgresMainLoopOnce: run, _PostgresMainLongJmp: refuse } = engine;
    engine._PostgresMainLoopOnce = () => {
      try {
        if (!this.breakdown) return run();
      } catch (error) {
        if ((error as { status?: number }).status === REFUSED) throw error;
        this.breakdown = new Breakdown(error);
        const nothing = () => undefined;
        engine._PostgresSendReadyForQueryIfNecessary = nothing;
        engine._pgl_pq_flush = nothing;
      }
      throw Object.assign(new Error(), { status: REFUSED });
    };
    engine._PostgresMainLongJmp = () => {
      if (this.breakdown) throw this.breakdown;
      refuse();
    };
  }

  async exec(text: string): Promise<Results[]> {
    try {
      return await keepExitCode(() => this.postgres.exec(text));
    } catch (error) {
      // Each refused statement leaves a little behind on the stack: after some
      // thousands it is full, and Postgres never answers again.
      this.engine.___stack_pointer.value = this.stackAtRest;
      throw error;
    }
  }

  async listen(channel: string, notified: () => void): Promise<void> {
    await this.postgres.listen(channel, notified);
  }

  async close(): Promise<void> {
    // What is broken must write nothing more; its files are only let go.
    if (this.breakdown) this.engine.FS.quit();
    else await keepExitCode(() => this.postgres.close());
  }
}
