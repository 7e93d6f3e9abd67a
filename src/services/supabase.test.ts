import { expect, test, vi } from 'vitest';

import { newPhone } from '../../test/phone';

const phone = newPhone('client', { backendUrl: 'http://chat.example' });
const app = await phone.start(async () => ({
  ...(await import('./supabase')),
  ...(await import('../platform/secureStore')),
}));

test.each([
  ['/auth/v1/token', 'POST', 15_000],
  ['/rest/v1/messages', 'post', 15_000],
  ['/rest/v1/messages?id=eq.1', 'PATCH', 45_000],
  ['/rest/v1/rpc/sync_messages', 'POST', 45_000],
  ['/storage/v1/object/sign/chat-media/a', 'POST', 20_000],
  ['/storage/v1/object/chat-media/sign/a', 'POST', null],
  ['/functions/v1/push-notify', 'POST', 60_000],
  ['/elsewhere', 'GET', null],
])('time limit of %s by %s', (path, method, limit) => {
  expect(app.timeLimitOf(`http://chat.example${path}`, method)).toBe(limit);
});

test('a request ends with its time or with its caller', async () => {
  const hangs = vi.fn(
    (_input: unknown, init?: RequestInit) =>
      new Promise<Response>((_resolve, reject) => {
        const fail = () => reject(new Error('aborted'));
        if (init?.signal?.aborted) fail();
        init?.signal?.addEventListener('abort', fail);
      }),
  );
  vi.stubGlobal('fetch', hangs);
  vi.useFakeTimers();
  const url = 'http://chat.example/auth/v1/user';

  const late = expect(app.fetchWithTimeLimit(url)).rejects.toThrow('aborted');
  await vi.advanceTimersByTimeAsync(15_000);
  await late;

  const caller = new AbortController();
  const request = app.fetchWithTimeLimit(url, { signal: caller.signal });
  const ended = expect(request).rejects.toThrow('aborted');
  caller.abort();
  await ended;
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
  expect(Math.abs((data.session?.expires_at ?? 0) - inAnHour)).toBeLessThan(5);

  await app.supabase.from('profiles').select('id');
  const renewal = expect.stringContaining('grant_type=refresh_token');
  await vi.waitFor(() =>
    expect(server).toHaveBeenCalledWith(renewal, expect.anything()),
  );
  vi.unstubAllGlobals();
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
