import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';

import { newPhone } from '../../test/phone';

const phone = newPhone('client', { backendUrl: 'http://chat.example' });
const app = await phone.start(async () => ({
  ...(await import('./supabase')),
  ...(await import('./signInEnd')),
  ...(await import('../platform/secureStore')),
}));

test.each([
  ['/auth/v1/token', 'POST', 15_000],
  ['/rest/v1/messages', 'post', 15_000],
  ['/rest/v1/messages?id=eq.1', 'PATCH', 45_000],
  ['/rest/v1/rpc/sync_messages', 'POST', 45_000],
  ['/rest/v1/rpc/create_call_room', 'POST', 10_000],
  ['/storage/v1/object/sign/chat-media/a', 'POST', 20_000],
  ['/storage/v1/object/chat-media/sign/a', 'POST', null],
  ['/functions/v1/push-notify', 'POST', 60_000],
  ['/elsewhere', 'GET', null],
])('time limit of %s by %s', (path, method, limit) => {
  expect(app.timeLimitOf(`http://chat.example${path}`, method)).toBe(limit);
});

const aborted = (init: RequestInit | undefined, fail: () => void) => {
  if (init?.signal?.aborted) fail();
  init?.signal?.addEventListener('abort', fail);
};
test.each<[string, (init?: RequestInit) => Promise<Response>]>([
  [
    'nobody answers',
    (init) =>
      new Promise((_resolve, reject) => {
        aborted(init, () => reject(new Error('aborted')));
      }),
  ],
  [
    'the answer breaks off',
    async (init) =>
      new Response(
        new ReadableStream({
          start: (body) =>
            aborted(init, () => body.error(new Error('aborted'))),
        }),
      ),
  ],
])('a request ends where %s', async (_name, answer) => {
  vi.stubGlobal('fetch', (_input: unknown, init?: RequestInit) => answer(init));
  vi.useFakeTimers();
  const url = 'http://chat.example/rest/v1/messages';
  const ends = (init?: RequestInit) =>
    expect(app.fetchInTime(url, init)).rejects.toThrow('aborted');

  const late = ends();
  await vi.advanceTimersByTimeAsync(45_000);
  await late;

  const caller = new AbortController();
  const given = ends({ signal: caller.signal });
  caller.abort();
  await given;

  // What was asked for one person must not reach the next.
  const dropped = ends();
  app.dropRequests();
  await dropped;
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a sign-in ends by this phone's clock, or when the server says so", async () => {
  // As a phone sees it whose clock is days slow.
  const session = {
    access_token: 'a',
    token_type: 'bearer',
    refresh_token: 'r',
    expires_in: 3600,
    expires_at: Math.floor(Date.now() / 1000) + 300_000,
    user: { id: 'amal' },
  };
  const server = vi.fn(async (input: unknown) =>
    String(input).includes('/auth/')
      ? Response.json(session)
      : new Response('{}', { status: 401 }),
  );
  vi.stubGlobal('fetch', server);
  const { data } = await app.supabase.auth.signInWithPassword({
    email: 'amal@chat.example',
    password: 'secret',
  });
  const inAnHour = Date.now() / 1000 + 3600;
  expect(Math.abs((data.session?.expires_at ?? 0) - inAnHour)).toBeLessThan(60);

  await app.supabase.from('profiles').select('id');
  const renewal = expect.stringContaining('grant_type=refresh_token');
  await vi.waitFor(() =>
    expect(server).toHaveBeenCalledWith(renewal, expect.anything()),
  );
  vi.unstubAllGlobals();
});

describe('the answer to a renewal', () => {
  beforeAll(() => void vi.useFakeTimers({ now: Date.now() }));
  afterAll(() => void vi.useRealTimers());

  test.each<[string, 'ends' | 'keeps', number, unknown]>([
    ['used token', 'ends', 400, { error_code: 'refresh_token_already_used' }],
    ['no such session', 'ends', 403, { error_code: 'session_not_found' }],
    ['banned', 'ends', 400, { code: 400, error_code: 'user_banned' }],
    ['too many', 'keeps', 429, { error_code: 'over_request_rate_limit' }],
    ['not paid for', 'keeps', 402, { message: 'Restricted' }],
    ['wrong key', 'keeps', 401, { message: 'Invalid API key' }],
    ["a gateway's page", 'keeps', 403, '<html>Blocked</html>'],
    ['nothing', 'keeps', 200, {}],
  ])('“%s” %s the sign-in', async (name, verdict, status, body) => {
    const renewal = vi.fn(async () =>
      typeof body === 'string'
        ? new Response(body, { status })
        : Response.json(body, { status }),
    );
    vi.stubGlobal('fetch', renewal);
    const askWithOneThatEndsIn = async (seconds: number) => {
      const session = {
        access_token: 'a',
        refresh_token: `${name} ${seconds}`,
        expires_at: Date.now() / 1000 + seconds,
        user: { id: 'amal' },
      };
      const key = app.SESSION_STORAGE_BASE_KEY;
      await app.secureStore.setItemAsync(key, JSON.stringify(session));
      return (await app.supabase.auth.getSession()).data.session;
    };
    // While it still holds, nobody waits for the next one.
    expect(await askWithOneThatEndsIn(60)).not.toBeNull();
    expect(renewal).toHaveBeenCalledOnce();

    const ended = askWithOneThatEndsIn(-60);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(await ended).toBeNull();
    const left = await app.readSavedSession();
    expect(left === null).toBe(verdict === 'ends');
    expect(app.readSignInEnd()).toBe(name === 'banned' ? name : null);
    app.forgetSignInEnd();
    expect(renewal.mock.calls.length).toBeLessThan(5);
    vi.unstubAllGlobals();
  });
});

test('nobody waits for a renewal for longer when the clock is set back', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Network')));
  vi.useFakeTimers({ now: Date.now() + 3_600_000 });
  let session: unknown = 'waiting';
  const asked = app.supabase.auth.getSession().then(
    ({ data }) => (session = data.session),
    () => (session = null),
  );
  await vi.advanceTimersByTimeAsync(5_000);
  expect(session).toBe('waiting');
  vi.setSystemTime(Date.now() - 3 * 86_400_000);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(session).toBeNull();
  await asked;
  vi.useRealTimers();
  vi.unstubAllGlobals();
  // Nobody was signed out by it.
  expect(await app.readSavedSession()).not.toBeNull();
});

test('only a whole session counts as saved', async () => {
  const session = {
    user: { id: 'amal' },
    access_token: 'a',
    refresh_token: 'r',
  };
  for (const [stored, expected] of [
    [JSON.stringify(session), session],
    [JSON.stringify({ ...session, refresh_token: '' }), null],
    ['{', null],
  ] as const) {
    await app.secureStore.setItemAsync('sb-chat-auth-token', stored);
    expect(await app.readSavedSession()).toEqual(expected);
  }
});
