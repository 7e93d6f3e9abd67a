import { randomUUID } from 'node:crypto';

import type { Database } from './database';
import { sql, type Sql } from './sql';

const SHORTEST_PASSWORD = 6;
/** The hash knows no more bytes; the hosted service refuses longer ones too. */
const LONGEST_PASSWORD = 72;

/** The service knows its rows by it. */
export const INSTANCE = '00000000-0000-0000-0000-000000000000';

/** A refusal of the sign-in service, by the hosted one's codes and words. */
export class AuthError extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

export type User = {
  id: string;
  aud: string;
  role: string;
  email: string | null;
  email_confirmed_at: string | null;
  phone: string | null;
  phone_confirmed_at: string | null;
  phone_change: string | null;
  confirmed_at: string | null;
  last_sign_in_at: string | null;
  raw_app_meta_data: object | null;
  raw_user_meta_data: object | null;
  created_at: string;
  updated_at: string;
  banned_until: string | null;
  banned: boolean;
};

export const hashed = (password: string) =>
  sql`extensions.crypt(${password}, extensions.gen_salt('bf', 8))`;

/** Null for an account without a password. */
const matches = (password: string) =>
  sql`encrypted_password = extensions.crypt(${password}, nullif(encrypted_password, ''))`;

/** The accounts behind the sign-in. */
export class Users {
  constructor(private readonly database: Database) {}

  /**
   * Runs with the rights that the hosted sign-in service has, so a trigger on
   * the user table that needs more fails here as it would there.
   */
  run<Row>(statement: Sql): Promise<Row[]> {
    return this.database.run<Row>(
      sql`set local role supabase_auth_admin; ${statement}`,
    );
  }

  async find(condition: Sql): Promise<User | undefined> {
    const [found] = await this.run<{ user: User }>(sql`
      select to_jsonb(u) || jsonb_build_object(
        'banned', coalesce(banned_until > now(), false)) as user
      from auth.users u where ${condition}`);
    return found?.user;
  }

  /** Makes an account unless there is one with that number. */
  async findOrAdd(phone: string, password?: string): Promise<User | undefined> {
    if (password !== undefined) checkPassword(password);
    // The hosted service gives everybody one, which nobody may know.
    const hash = password === undefined ? 'any' : hashed(password);
    const provider = { provider: 'phone', providers: ['phone'] };
    await this.run(sql`
      insert into auth.users (instance_id, id, aud, role, phone, encrypted_password,
        raw_app_meta_data, raw_user_meta_data, created_at, updated_at)
      values (${INSTANCE}, ${randomUUID()}, 'authenticated', 'authenticated', ${phone},
        ${hash}, ${provider}, '{}', now(), now())
      on conflict (phone) do nothing`);
    return this.find(sql`phone = ${phone}`);
  }

  /** Finds an account by what its owner types; nobody learns which was wrong. */
  async findByPassword(owner: Sql, password: string): Promise<User> {
    const user = await this.find(sql`${owner}
      and ${matches(password)}`);
    if (user) return user;
    throw new AuthError(
      400,
      'invalid_credentials',
      'Invalid login credentials',
    );
  }

  async changePassword(id: string, password: string): Promise<void> {
    checkPassword(password);
    const [changed] = await this.run(sql`
      update auth.users
      set encrypted_password = ${hashed(password)}, updated_at = now()
      where id = ${id} and not coalesce(${matches(password)}, false)
      returning id`);
    if (!changed)
      throw new AuthError(
        422,
        'same_password',
        'New password should be different from the old password.',
      );
  }

  /** Gives the account a number that has proved to be its owner's. */
  async confirmPhone(id: string, phone: string): Promise<void> {
    const [confirmed] = await this.run(sql`
      update auth.users
      set phone = ${phone}, phone_change = '', updated_at = now(), phone_confirmed_at =
        case when phone = ${phone} then coalesce(phone_confirmed_at, now()) else now() end
      where id = ${id}
        and not exists (select from auth.users where phone = ${phone} and id <> ${id})
      returning id`);
    if (!confirmed) throw phoneTaken();
  }

  async prepareNewPhone(id: string, phone: string): Promise<void> {
    if (await this.find(sql`phone = ${phone}`)) throw phoneTaken();
    await this.run(sql`
      update auth.users set phone_change = ${phone}, updated_at = now() where id = ${id}`);
  }
}

export const alreadyRegistered = () =>
  new AuthError(422, 'user_already_exists', 'User already registered');

const phoneTaken = () =>
  new AuthError(
    422,
    'phone_exists',
    'A user with this phone number has already been registered',
  );

function checkPassword(password: string): void {
  if (password.length < SHORTEST_PASSWORD)
    throw new AuthError(
      422,
      'weak_password',
      `Password should be at least ${SHORTEST_PASSWORD} characters.`,
    );
  if (Buffer.byteLength(password) > LONGEST_PASSWORD)
    throw new AuthError(
      400,
      'validation_failed',
      `Password cannot be longer than ${LONGEST_PASSWORD} characters`,
    );
}

/** A user as clients see it. */
export const describe = (user: User) => ({
  id: user.id,
  aud: user.aud,
  role: user.role,
  email: user.email ?? '',
  email_confirmed_at: user.email_confirmed_at ?? undefined,
  phone: user.phone ?? '',
  phone_confirmed_at: user.phone_confirmed_at ?? undefined,
  new_phone: user.phone_change || undefined,
  confirmed_at: user.confirmed_at ?? undefined,
  last_sign_in_at: user.last_sign_in_at ?? undefined,
  app_metadata: user.raw_app_meta_data ?? {},
  user_metadata: user.raw_user_meta_data ?? {},
  identities: [],
  created_at: user.created_at,
  updated_at: user.updated_at,
  banned_until: user.banned_until ?? undefined,
  is_anonymous: false,
});
