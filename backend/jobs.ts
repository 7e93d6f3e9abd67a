import type { Database } from './database';
import { sql, Sql } from './sql';

type Job = { jobname: string; schedule: string; command: string };
type HttpRequest = {
  url: string;
  method: string;
  headers: Record<string, string>;
  body: string;
};

const MINUTE_MS = 60_000;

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
  private readonly intervals: ReturnType<typeof setInterval>[] = [];
  private minute?: ReturnType<typeof setTimeout>;
  private jobs: Job[] = [];
  private readonly requests = new Set<Promise<void>>();

  constructor(
    private readonly database: Database,
    private readonly ownUrl: string,
    private readonly log: (line: string) => void,
  ) {}

  async start(): Promise<void> {
    const [{ cron, net } = { cron: null, net: null }] = await this.database
      .run<{
      cron: string | null;
      net: string | null;
    }>(sql`select to_regclass('cron.job')::text as cron,
      to_regclass('net.http_request_queue')::text as net`);
    if (net)
      await this.database.listen('http_requests', () => {
        const sending = this.sendRequests().catch((error: unknown) =>
          this.log(`Request of the database: ${String(error)}`),
        );
        this.requests.add(sending);
        void sending.then(() => this.requests.delete(sending));
      });
    if (!cron) return;
    this.jobs = await this.database.run<Job>(
      sql`select jobname, schedule, command from cron.job where active`,
    );
    for (const job of this.jobs) {
      const [, seconds] = /^(\d+) seconds?$/.exec(job.schedule) ?? [];
      if (seconds)
        this.intervals.push(
          setInterval(() => void this.run(job), Number(seconds) * 1000),
        );
    }
    this.waitForMinute();
  }

  private waitForMinute(): void {
    this.minute = setTimeout(
      () => {
        const now = new Date();
        for (const job of this.jobs)
          if (isDue(job.schedule, now)) void this.run(job);
        this.waitForMinute();
      },
      MINUTE_MS - (Date.now() % MINUTE_MS),
    );
  }

  stop(): void {
    clearTimeout(this.minute);
    for (const interval of this.intervals) clearInterval(interval);
  }

  /** Runs a job at once and waits for the requests that it sets off. */
  async answer(name: string): Promise<Response> {
    const job = this.jobs.find(({ jobname }) => jobname === name);
    if (!job) return new Response('No such job', { status: 404 });
    await this.run(job);
    await Promise.all(this.requests);
    return new Response('done');
  }

  private async run({ jobname, command }: Job): Promise<void> {
    try {
      await this.database.run(new Sql(command));
    } catch (error) {
      this.log(`Job "${jobname}": ${String(error)}`);
    }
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
