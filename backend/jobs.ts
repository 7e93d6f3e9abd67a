import type { Database } from './database';
import { sql, Sql } from './sql';

const MINUTE_MS = 60_000;
const EVERY_MINUTE = '* * * * *';

type Job = { name: string; schedule: string; run(): Promise<unknown> };

type HttpRequest = {
  url: string;
  method: string;
  headers: Record<string, string>;
  body: string;
};

/** Does `7 * * * *` or `0,30 8-17 * * *` name this minute? */
export function isDue(schedule: string, time: Date): boolean {
  const now = [
    time.getUTCMinutes(),
    time.getUTCHours(),
    time.getUTCDate(),
    time.getUTCMonth() + 1,
    time.getUTCDay(),
  ];
  const fields = schedule.split(' ');
  if (fields.length !== now.length) return false;
  return fields.every((field, index) =>
    field.split(',').some((part) => {
      const [range = '', step = '1'] = part.split('/');
      const [from = '', to = from] =
        range === '*' ? ['0', '59'] : range.split('-');
      const value = now[index] ?? 0;
      const first = Number(from);
      return (
        value >= first &&
        value <= Number(to) &&
        (value - first) % Number(step) === 0
      );
    }),
  );
}

/** Runs what the migrations scheduled, and the requests that the database makes. */
export class Jobs {
  private jobs: Job[] = [];
  private readonly intervals: ReturnType<typeof setInterval>[] = [];
  private minute?: ReturnType<typeof setTimeout>;
  private readonly requests = new Set<Promise<void>>();

  constructor(
    private readonly database: Database,
    private readonly ownUrl: string,
    private readonly options: {
      rareJobs: boolean;
      log: (line: string) => void;
    },
  ) {}

  async start(): Promise<void> {
    const scheduled = await this.database.run<{
      jobname: string;
      schedule: string;
      command: string;
    }>(sql`select jobname, schedule, command from cron.job where active`);
    this.jobs = scheduled.map(({ jobname, schedule, command }) => ({
      name: jobname,
      schedule,
      run: () => this.database.run(new Sql(command)),
    }));
    this.jobs.push({
      name: 'vacuum',
      schedule: EVERY_MINUTE,
      run: () => this.database.vacuum(),
    });
    for (const job of this.jobs) {
      const [, seconds] = /^(\d+) seconds?$/.exec(job.schedule) ?? [];
      if (!seconds) continue;
      const interval = Number(seconds) * 1000;
      this.intervals.push(setInterval(() => void this.run(job), interval));
    }
    this.waitForMinute();

    await this.database.listen('http_requests', () => {
      const sending = this.sendRequests().catch((error: unknown) =>
        this.options.log(`Request of the database: ${String(error)}`),
      );
      this.requests.add(sending);
      void sending.then(() => this.requests.delete(sending));
    });
  }

  stop(): void {
    clearTimeout(this.minute);
    for (const interval of this.intervals) clearInterval(interval);
  }

  private waitForMinute(): void {
    const rest = MINUTE_MS - (Date.now() % MINUTE_MS);
    this.minute = setTimeout(() => {
      const now = new Date();
      for (const job of this.jobs) {
        const isWanted = this.options.rareJobs || job.schedule === EVERY_MINUTE;
        if (isWanted && isDue(job.schedule, now)) void this.run(job);
      }
      this.waitForMinute();
    }, rest);
  }

  private async run({ name, run }: Job): Promise<void> {
    try {
      await run();
    } catch (error) {
      this.options.log(`Job "${name}": ${String(error)}`);
    }
  }

  /** Runs a job at once and waits for the requests that it sets off. */
  async answer(name: string): Promise<Response> {
    const job = this.jobs.find((each) => each.name === name);
    if (!job) return new Response('No such job', { status: 404 });
    await this.run(job);
    await Promise.all(this.requests);
    return new Response('done');
  }

  private async sendRequests(): Promise<void> {
    const requests = await this.database.run<HttpRequest>(
      sql`delete from net.http_request_queue returning url, method, headers, body`,
    );
    for (const { url, ...request } of requests) {
      // Nothing that runs here may reach beyond this machine.
      if (!url.startsWith(`${this.ownUrl}/`))
        throw new Error(`${url} is not this server`);
      const response = await fetch(url, request);
      if (!response.ok) throw new Error(`${url} answered ${response.status}`);
    }
  }
}
