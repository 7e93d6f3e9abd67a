import { createHash, randomInt } from 'node:crypto';

import type { Database } from './database';
import { sql } from './sql';

const VALID_MINUTES = 10;

/** `sms` signs in, the others belong to an account that is signed in. */
export type CodeKind = 'sms' | 'phone_change' | 'reauthentication';

/** Asked for too often; the seconds until the next code may go out. */
export class TooSoonError extends Error {
  constructor(readonly seconds: number) {
    super(
      `For security purposes, you can only request this after ${seconds} seconds.`,
    );
  }
}

const hash = (phone: string, code: string) =>
  createHash('sha256').update(`${phone}:${code}`).digest('hex');

/** The codes that a hosted project sends by text message. */
export class PhoneCodes {
  /** What would stand on each phone's screen now. */
  private readonly texted = new Map<string, string>();

  constructor(
    private readonly database: Database,
    private readonly waitSeconds: number,
    private readonly log: (line: string) => void,
  ) {}

  newest(phone: string): string | undefined {
    return this.texted.get(phone);
  }

  async send(userId: string, kind: CodeKind, phone: string): Promise<void> {
    const code = String(randomInt(100_000, 1_000_000));
    const [waiting] = await this.database.run<{ seconds: number }>(sql`
      select ceil(${this.waitSeconds} - extract(epoch from now() - created_at))::int as seconds
      from auth.one_time_tokens
      where user_id = ${userId} and token_type = ${kind}
        and created_at > now() - make_interval(secs => ${this.waitSeconds})`);
    if (waiting) throw new TooSoonError(Math.max(waiting.seconds, 1));
    await this.database.run(sql`
      insert into auth.one_time_tokens (user_id, token_type, token_hash, relates_to)
      values (${userId}, ${kind}, ${hash(phone, code)}, ${phone})
      on conflict (user_id, token_type) do update
        set token_hash = excluded.token_hash, relates_to = excluded.relates_to,
            created_at = now()`);
    this.texted.set(phone, code);
    this.log(`Code for +${phone}: ${code}`);
  }

  /** Uses a code up; answers whose it was, if it was right and in time. */
  async take(
    kind: CodeKind,
    phone: string,
    code: string,
  ): Promise<string | undefined> {
    const [taken] = await this.database.run<{ user_id: string }>(sql`
      delete from auth.one_time_tokens
      where token_type = ${kind} and relates_to = ${phone}
        and token_hash = ${hash(phone, code)}
        and created_at > now() - make_interval(mins => ${VALID_MINUTES})
      returning user_id`);
    return taken?.user_id;
  }
}
