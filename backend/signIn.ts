import { randomBytes, randomUUID } from 'node:crypto';

import type { Database } from './database';
import { type PhoneCodes, TooSoonError } from './phoneCodes';
import { sql, type Sql } from './sql';
import { type Claims, type Tokens, TokenError } from './tokens';

const SESSION_SECONDS = 3600;
const SHORTEST_PASSWORD = 6;
/** The hash knows no more bytes; the hosted service refuses longer ones too. */
const LONGEST_PASSWORD = 72;

class AuthError extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

type User = {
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
  banned: boolean;
};

type Body = {
  phone?: string;
  email?: string;
  password?: string;
  token?: string;
  type?: string;
  create_user?: boolean;
  refresh_token?: string;
  data?: object;
};

const reply = (status: number, body: object | null) =>
  new Response(body && JSON.stringify(body), {
    status,
    headers: { 'content-type': 'application/json' },
  });

const newToken = () => randomBytes(9).toString('base64url');

/** Sign-in by phone code and by password, sessions, and a person's own account. */
export class SignIn {
  constructor(
    private readonly database: Database,
    private readonly tokens: Tokens,
    private readonly codes: PhoneCodes,
  ) {}

  async answer(request: Request, url: URL): Promise<Response> {
    try {
      const text = request.method === 'GET' ? '' : await request.text();
      const body = (text ? JSON.parse(text) : {}) as Body;
      return await this.handle(request, url, body);
    } catch (error) {
      if (error instanceof TooSoonError)
        return refuse(429, 'over_sms_send_rate_limit', error.message);
      if (error instanceof AuthError)
        return refuse(error.status, error.code, error.message);
      throw error;
    }
  }

  private async handle(request: Request, url: URL, body: Body) {
    const deed = `${request.method} ${url.pathname.slice('/auth/v1'.length)}`;
    switch (deed) {
      case 'POST /otp':
        return this.sendCode(body);
      case 'POST /verify':
        return this.verifyCode(body);
      case 'POST /signup':
        return this.signUp(body);
      case 'POST /token':
        return url.searchParams.get('grant_type') === 'refresh_token'
          ? this.refresh(body)
          : this.signInWithPassword(body);
      case 'GET /user':
        return reply(200, describe((await this.signedIn(request)).user));
      case 'PUT /user':
        return this.change(await this.signedIn(request), body);
      case 'GET /reauthenticate':
        return this.reauthenticate(await this.signedIn(request));
      case 'POST /logout':
        return this.signOut(request, url.searchParams.get('scope'));
      default:
        return refuse(404, 'not_found', `Unknown path: ${deed}`);
    }
  }

  /**
   * Runs with the rights that the hosted sign-in service has, so a trigger on
   * the user table that needs more fails here as it would there.
   */
  private run<Row>(statement: Sql): Promise<Row[]> {
    return this.database.run<Row>(
      sql`set local role supabase_auth_admin; ${statement}`,
    );
  }

  private async findUser(condition: Sql): Promise<User | undefined> {
    const [found] = await this.run<{ user: User }>(sql`
      select to_jsonb(u) || jsonb_build_object(
        'banned', coalesce(banned_until > now(), false)) as user
      from auth.users u where ${condition}`);
    return found?.user;
  }

  private async sendCode(body: Body) {
    const phone = digits(body.phone);
    let user = await this.findUser(sql`phone = ${phone}`);
    if (!user) {
      if (body.create_user === false)
        throw new AuthError(422, 'otp_disabled', 'Signups not allowed for otp');
      user = await this.create({ phone, provider: 'phone' });
    }
    await this.codes.send(user.id, 'sms', phone);
    return reply(200, { message_id: randomUUID() });
  }

  private async verifyCode(body: Body) {
    const phone = digits(body.phone);
    const kind = body.type === 'phone_change' ? 'phone_change' : 'sms';
    const userId = await this.codes.take(kind, phone, body.token ?? '');
    if (!userId)
      throw new AuthError(
        403,
        'otp_expired',
        'Token has expired or is invalid',
      );
    const [confirmed] = await this.run(sql`
      update auth.users
      set phone = ${phone}, phone_change = '', updated_at = now(),
          phone_confirmed_at =
            case when phone = ${phone} then coalesce(phone_confirmed_at, now()) else now() end
      where id = ${userId}
        and not exists (select from auth.users where phone = ${phone} and id <> ${userId})
      returning id`);
    if (!confirmed) throw phoneExists();
    return this.startSession(userId);
  }

  private async signUp(body: Body) {
    const email = body.email?.trim().toLowerCase();
    if (!email || !body.password)
      throw new AuthError(
        422,
        'validation_failed',
        'Signup requires a valid e-mail address and password',
      );
    checkPassword(body.password);
    if (await this.findUser(sql`email = ${email}`))
      throw new AuthError(
        422,
        'user_already_exists',
        'User already registered',
      );
    const user = await this.create({
      email,
      password: body.password,
      data: body.data,
      provider: 'email',
    });
    return this.startSession(user.id);
  }

  private async create(given: {
    phone?: string;
    email?: string;
    password?: string;
    data?: object;
    provider: string;
  }): Promise<User> {
    const { phone, email, provider } = given;
    const password = given.password
      ? sql`extensions.crypt(${given.password}, extensions.gen_salt('bf', 8))`
      : null;
    const id = randomUUID();
    await this.run(sql`
      insert into auth.users (id, aud, role, phone, email, email_confirmed_at,
        encrypted_password, raw_app_meta_data, raw_user_meta_data, created_at, updated_at)
      values (${id}, 'authenticated', 'authenticated', ${phone}, ${email},
        ${email ? sql`now()` : null}, ${password},
        ${{ provider, providers: [provider] }}, ${given.data ?? {}}, now(), now())`);
    const user = await this.findUser(sql`id = ${id}`);
    if (!user) throw new Error('The new user has not been stored');
    return user;
  }

  private async signInWithPassword(body: Body) {
    const [found] = await this.run<{ id: string }>(sql`
      select id from auth.users
      where ${
        body.email
          ? sql`email = ${body.email.toLowerCase()}`
          : sql`phone = ${digits(body.phone)}`
      } and encrypted_password = extensions.crypt(${body.password ?? ''}, encrypted_password)`);
    if (!found)
      throw new AuthError(
        400,
        'invalid_credentials',
        'Invalid login credentials',
      );
    return this.startSession(found.id);
  }

  private async startSession(userId: string) {
    const session = randomUUID();
    const token = newToken();
    await this.run(sql`
      update auth.users set last_sign_in_at = now() where id = ${userId};
      insert into auth.sessions (id, user_id, created_at, updated_at, aal)
      values (${session}, ${userId}, now(), now(), 'aal1');
      insert into auth.refresh_tokens
        (token, user_id, session_id, revoked, created_at, updated_at)
      values (${token}, ${userId}, ${session}, false, now(), now())`);
    return this.session(userId, session, token);
  }

  private async refresh(body: Body) {
    const [renewed] = await this.run<{
      token: string;
      session_id: string;
      user_id: string;
      refusal: string | null;
    }>(sql`
      select r.*, s.user_id
      from local.renew_session(${body.refresh_token ?? ''}, ${newToken()}) r
        left join auth.sessions s on s.id = r.session_id`);
    if (!renewed || renewed.refusal) {
      const used = renewed?.refusal === 'refresh_token_already_used';
      throw new AuthError(
        400,
        renewed?.refusal ?? 'refresh_token_not_found',
        `Invalid Refresh Token: ${used ? 'Already Used' : 'Refresh Token Not Found'}`,
      );
    }
    return this.session(renewed.user_id, renewed.session_id, renewed.token);
  }

  private async session(userId: string, sessionId: string, refresh: string) {
    const user = await this.findUser(sql`id = ${userId}`);
    if (!user || user.banned)
      throw new AuthError(400, 'user_banned', 'User is banned');
    const claims = {
      sub: user.id,
      aud: user.aud,
      role: user.role,
      email: user.email ?? '',
      phone: user.phone ?? '',
      app_metadata: user.raw_app_meta_data,
      user_metadata: user.raw_user_meta_data,
      aal: 'aal1',
      session_id: sessionId,
      is_anonymous: false,
    };
    return reply(200, {
      access_token: this.tokens.sign(claims, SESSION_SECONDS),
      token_type: 'bearer',
      expires_in: SESSION_SECONDS,
      expires_at: Math.floor(Date.now() / 1000) + SESSION_SECONDS,
      refresh_token: refresh,
      user: describe(user),
    });
  }

  /** The claims of the request; refuses one without a valid sign-in. */
  private claims(request: Request): Claims {
    try {
      const { claims } = this.tokens.caller(request.headers);
      if (claims.sub) return claims;
    } catch (error) {
      if (!(error instanceof TokenError)) throw error;
      throw new AuthError(403, 'bad_jwt', `invalid JWT: ${error.message}`);
    }
    throw new AuthError(
      401,
      'no_authorization',
      'This endpoint requires a valid Bearer token',
    );
  }

  private async signedIn(request: Request) {
    const { sub = '', session_id = null } = this.claims(request);
    const user = await this.findUser(sql`id = ${sub}
      and exists (select from auth.sessions where id = ${session_id})`);
    if (!user)
      throw new AuthError(
        403,
        'session_not_found',
        'Session from session_id claim in JWT does not exist',
      );
    return { user, sessionId: session_id };
  }

  private async change(
    { user, sessionId }: { user: User; sessionId: string | null },
    body: Body,
  ) {
    if (body.password !== undefined) {
      checkPassword(body.password);
      const [changed] = await this.run(sql`
        update auth.users
        set encrypted_password = extensions.crypt(${body.password}, extensions.gen_salt('bf', 8)),
            updated_at = now()
        where id = ${user.id} and (encrypted_password is null or
          encrypted_password <> extensions.crypt(${body.password}, encrypted_password))
        returning id`);
      if (!changed)
        throw new AuthError(
          422,
          'same_password',
          'New password should be different from the old password.',
        );
      // Whoever knew the old password is signed out with it.
      await this.run(sql`delete from auth.sessions
        where user_id = ${user.id} and id <> ${sessionId}`);
    }
    if (body.data)
      await this.run(sql`update auth.users
        set raw_user_meta_data = coalesce(raw_user_meta_data, '{}') || ${body.data}, updated_at = now()
        where id = ${user.id}`);
    if (body.phone !== undefined && digits(body.phone) !== user.phone) {
      const phone = digits(body.phone);
      if (await this.findUser(sql`phone = ${phone}`)) throw phoneExists();
      await this.codes.send(user.id, 'phone_change', phone);
      await this.run(sql`update auth.users
        set phone_change = ${phone}, updated_at = now() where id = ${user.id}`);
    }
    const changed = await this.findUser(sql`id = ${user.id}`);
    return reply(200, describe(changed ?? user));
  }

  private async reauthenticate({ user }: { user: User }) {
    if (user.phone)
      await this.codes.send(user.id, 'reauthentication', user.phone);
    return reply(200, {});
  }

  private async signOut(request: Request, scope: string | null) {
    const { sub = '', session_id = null } = this.claims(request);
    const which = {
      local: sql`id = ${session_id}`,
      others: sql`id <> ${session_id}`,
    };
    await this.run(sql`delete from auth.sessions where user_id = ${sub}
      and ${scope === 'local' || scope === 'others' ? which[scope] : sql`true`}`);
    return reply(204, null);
  }
}

const refuse = (status: number, code: string, message: string) =>
  reply(status, { code: status, error_code: code, msg: message });

const phoneExists = () =>
  new AuthError(
    422,
    'phone_exists',
    'A user with this phone number has already been registered',
  );

/** Numbers are kept as digits, without the plus. */
function digits(phone: string | undefined): string {
  const text = phone?.replace(/^\+|\s/g, '') ?? '';
  if (/^[1-9]\d{1,14}$/.test(text)) return text;
  throw new AuthError(
    400,
    'validation_failed',
    'Invalid phone number format (E.164 required)',
  );
}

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
function describe(user: User) {
  return {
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
    is_anonymous: false,
  };
}
