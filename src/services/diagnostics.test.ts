import { setTimeout as sleep } from 'node:timers/promises';

import { afterEach, expect, test, vi } from 'vitest';

import { newPhone } from '../../test/phone';
import { signIn } from '../../test/signIn';

/** Longer than a report is on its way. */
const SENDING_MS = 500;

/** Loads the application and keeps what it reports. */
async function start(name: string, phone = newPhone(name)) {
  const reports: Record<string, unknown>[] = [];
  phone.setFate((url, init) => {
    if (url.includes('client_errors'))
      reports.push(JSON.parse(String(init?.body)));
    return 'arrives';
  });
  const app = await phone.start(async () => ({
    ...(await import('./authStore')),
    ...(await import('./crashReporter')),
    ...(await import('./slowReports')),
    ...(await import('./supabase')),
    ...(await import('../platform/appState.node')),
    ...(await import('../platform/uncaughtErrors.node')),
  }));
  return { ...app, reports };
}

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('errors reach the makers once, without the words they carry', async () => {
  const app = await start('reports');
  app.reportError(new Error('signed out'));
  const user_id = await signIn(app.supabase);
  app.setCurrentScreen('(app)/chats');

  const refused = { code: '23505', message: 'taken', details: 'secret words' };
  app.reportError(refused, { where: 'sync' });
  app.reportError(refused, { where: 'sync' });
  app.reportError('a text', { fatal: true });
  app.reportError(new TypeError(''));
  const circle: Record<string, unknown> = {};
  circle.self = circle;
  app.reportError(circle);
  app.reportError(new Error('signed out'));
  for (let count = 0; count < 20; count += 1) app.reportError(`error ${count}`);

  await vi.waitFor(() => expect(app.reports).toHaveLength(14));
  expect(app.reports.slice(0, 3)).toMatchObject([
    {
      user_id,
      message: '[sync] {"code":"23505","message":"taken"}',
      screen: '(app)/chats',
      fatal: false,
    },
    { message: 'a text', fatal: true },
    { message: 'TypeError' },
  ]);
  const { error } = await app.supabase
    .from('client_errors')
    .insert(app.reports[0] ?? {});
  expect(error).toBeNull();
});

function noJson(): unknown {
  try {
    return JSON.parse('Secret words');
  } catch (error) {
    return error;
  }
}

test('no report says what people wrote, and each what the code calls things', async () => {
  const app = await start('words');
  await signIn(app.supabase);
  const cases: [thrown: unknown, message: string][] = [
    [noJson(), 'SyntaxError'],
    [
      new Error(`Failed to parse: ${String(noJson())}`),
      'Failed to parse: SyntaxError: Unexpected token',
    ],
    [
      new Error('Value secret of type java.lang.String cannot be converted'),
      'Value … of type java.lang.String cannot be converted',
    ],
    [
      new TypeError("Cannot read properties of undefined (reading 'length')"),
      "Cannot read properties of undefined (reading 'length')",
    ],
    [
      new Error('invalid input syntax for type uuid: "secret"'),
      'invalid input syntax for type uuid: "…"',
    ],
    [
      new Error('fts5: syntax error near "secret words'),
      'fts5: syntax error near "…"',
    ],
    [
      new Error('/data/user/0/app/My secret.pdf: open failed: ENOENT'),
      '/…: open failed: ENOENT',
    ],
    [
      new Error("Can't load https://server.test/sign/me.jpg?key=secret (404)"),
      "Can't load https://server.test/… (404)",
    ],
    [{ text: 'secret', tries: 3 }, '{"text":"…","tries":3}'],
    [
      new Error('No backup', { cause: new Error('near "secret"') }),
      'No backup',
    ],
    // As long as a photo in text form, and soon read.
    [new Error('x'.repeat(300_000)), 'x'.repeat(1_000)],
  ];
  for (const [thrown] of cases) app.reportError(thrown);
  await vi.waitFor(() => expect(app.reports).toHaveLength(cases.length));
  const said = app.reports.map(({ message }) => message);
  expect(said.sort()).toEqual(cases.map(([, message]) => message).sort());
  for (const { stack } of app.reports) expect(stack).toMatch(/^ {4}at /);
  const all = JSON.stringify(app.reports);
  expect(all).not.toMatch(/secret/i);
  expect(all).toContain(String.raw`Caused by: near \"…\"\n    at `);
});

/** However much was reported before. */
function breakDown(app: Awaited<ReturnType<typeof start>>) {
  for (let count = 0; count < 15; count += 1) app.reportError(`error ${count}`);
  const error = new Error('Over');
  app.leaveUncaught({ error, isFatal: true, from: 'script' });
}

test('the report of an error that ended the application comes with a later start', async () => {
  const phone = newPhone('ended');
  const app = await start('ended', phone);
  const user_id = await signIn(app.supabase);
  await app.useAuthStore.getState().initialize();
  app.installCrashReporter();
  phone.setOnline(false);
  breakDown(app);
  phone.end();

  const later = [];
  for (const isOnline of [false, true, true]) {
    phone.setOnline(isOnline);
    const next = await start('ended', phone);
    await next.useAuthStore.getState().initialize();
    next.installCrashReporter();
    next.sendKeptReports();
    await sleep(SENDING_MS);
    if (!isOnline) breakDown(next);
    later.push(next.reports);
    phone.end();
  }
  expect(later).toMatchObject([
    [],
    [{ user_id, message: 'Over', fatal: true }],
    [],
  ]);
});

test('a freeze is told with its cause, unless the phone was put away', async () => {
  const app = await start('freezes');
  await signIn(app.supabase);
  vi.useFakeTimers({ toFake: ['setInterval', 'performance', 'Date'] });
  const clock = performance.now.bind(performance);
  let stoodStill = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => clock() + stoodStill);
  app.watchForFreezes();
  const second = () => vi.advanceTimersByTime(1_000);
  function freeze(ms: number) {
    stoodStill += ms;
    second();
  }

  second();
  freeze(1_400);
  second();
  freeze(70_000);
  second();
  freeze(2_000);
  app.setAppVisibility('background');
  second();
  app.setAppVisibility('active');
  second();
  const done = app.markWork('backup');
  const failing = app.during('catch-up', () => Promise.reject(new Error('no')));
  await expect(failing).rejects.toThrow('no');
  freeze(3_000);
  done();
  second();

  await vi.waitFor(() => expect(app.reports).toHaveLength(1));
  expect(app.reports[0]?.message).toBe(
    '[slow] freeze took 3000ms (during backup, catch-up)',
  );
});

test('reports of slow work have a budget', async () => {
  const app = await start('slow');
  await signIn(app.supabase);
  app.reportSlow('send', 2_999, 3_000);
  app.reportSlow('send', 3_412.4, 3_000, 'try 2');
  app.reportSlow('send', 9_000, 3_000);
  for (let kind = 0; kind < 9; kind += 1) app.reportSlow(`kind ${kind}`, 1, 1);
  await vi.waitFor(() => expect(app.reports).toHaveLength(6));
  expect(app.reports[0]?.message).toBe('[slow] send took 3412ms (try 2)');
});
