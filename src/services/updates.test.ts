import { createHash } from 'node:crypto';

import { afterEach, expect, test, vi } from 'vitest';

import { newPhone } from '../../test/phone';

const CODE = 'the code of testers';
vi.stubEnv(
  'EXPO_PUBLIC_TEST_CODE_SHA256',
  createHash('sha256').update(CODE).digest('hex'),
);
const phone = newPhone('updates', { backendUrl: '' });
const app = await phone.start(async () => ({
  ...(await import('./updates')),
  ...(await import('./crashReporter')),
  ...(await import('../features/chat/list/listView')),
  ...(await import('../features/productivity/liveLocation')),
  ...(await import('../platform/appState.node')),
  ...(await import('../platform/restart.node')),
  ...(await import('../platform/updateService.node')),
  ...(await import('../startup/badTimeToRestart')),
  ...(await import('../startup/incomingLinks')),
  ...(await import('../startup/startupStore')),
  ...(await import('../store/shareStore')),
}));

afterEach(() => void vi.useRealTimers());

test.each([
  [
    'ready after a while away',
    { ready: true, busy: false, awayMs: 30_000 },
    true,
  ],
  [
    'a quick look elsewhere',
    { ready: true, busy: false, awayMs: 29_000 },
    false,
  ],
  ['during a call', { ready: true, busy: true, awayMs: 90_000 }, false],
  ['nothing new', { ready: false, busy: false, awayMs: 90_000 }, false],
])('starts a newer bundle: %s', (_name, state, applies) => {
  expect(app.shouldApply(state)).toBe(applies);
});

test.each([
  ['ovuwendral://test-updates?code=a', true],
  ['test-updates?code=a', true],
  ['/a/test-updates/', true],
  ['/latest-updates', false],
  ['/chats?from=test-updates', false],
])('%s is for the test channel: %s', async (path, isForTests) => {
  expect(app.isTestUpdatesPath(path)).toBe(isForTests);
  // Such a link opens nothing, and without the code it changes nothing.
  app.useStartupStore.setState({ hasScreens: true });
  const opened = await app.redirectSystemPath({ path, initial: false });
  expect(opened).toBe(isForTests ? null : path);
  expect(await app.handleTestUpdatesLink(path)).toBe(false);
});

test('a newer bundle starts when somebody comes back to where they lose nothing', async () => {
  vi.useFakeTimers();
  const stop = app.startUpdateWatcher(app.isBadTimeToRestart);
  app.makers.published.add('own');
  const pass = (seconds: number) =>
    vi.advanceTimersByTimeAsync(seconds * 1_000);
  async function leaveFor(seconds: number) {
    app.setAppVisibility('background');
    await pass(seconds);
    app.setAppVisibility('active');
    await pass(2);
  }
  await pass(59);
  expect(app.makers.asked).toEqual([]);
  await pass(1);
  expect(app.makers.asked).toEqual(['own']);

  // Their clock was ahead: the next return looks again.
  vi.setSystemTime(0);
  // They were about to send a film of 40 s, search, or come with a photo to share.
  app.setCurrentScreen('(app)/conversation/[id]');
  await leaveFor(40);
  app.setCurrentScreen('(app)/(tabs)/chats');
  app.useListViewStore.setState({ query: 'Harb' });
  await leaveFor(40);
  app.useListViewStore.setState({ query: '' });
  app.useShareStore.setState({ arriving: true });
  await leaveFor(40);
  app.useShareStore.setState({ arriving: false });
  await leaveFor(29);
  expect(app.restartCount()).toBe(0);
  expect(app.makers.asked).toHaveLength(2);
  await leaveFor(31);
  expect(app.restartCount()).toBe(1);
  stop();
});

test('whoever shares where they are is not disturbed', async () => {
  app.setCurrentScreen('(app)/(tabs)/chats');
  expect(app.isBadTimeToRestart()).toBe(false);
  const place = { latitude: 33.9, longitude: 35.5, accuracy: 5 };
  const sharing = app.startLiveLocation('chat', 15, place);
  expect(app.isBadTimeToRestart()).toBe(true);
  await expect(sharing).rejects.toThrow();
});

test('the right code moves a phone to the test channel and back', async () => {
  const follow = (rest: string) =>
    app.handleTestUpdatesLink(`ovuwendral://test-updates?code=${rest}`);
  const before = app.restartCount();
  app.makers.published.add('e2e').add('own');
  expect(await follow(`${CODE}x`)).toBe(false);
  expect(await follow(CODE)).toBe(true);
  expect(app.makers.asked.at(-1)).toBe('e2e');
  expect(await follow(`${CODE}&on=0`)).toBe(true);
  expect(app.makers.asked.at(-1)).toBe('own');
  expect(app.restartCount()).toBe(before + 2);
});

test('after an error that ended the application a newer bundle is looked for at once', async () => {
  const broken = newPhone('broken', { backendUrl: '' });
  const start = () =>
    broken.start(async () => ({
      ...(await import('./restartApp')),
      ...(await import('./updates')),
      ...(await import('../platform/updateService.node')),
    }));
  (await start()).noteErrorEnd();
  broken.end();
  const { makers, startUpdateWatcher } = await start();
  vi.useFakeTimers();
  startUpdateWatcher(() => false);
  await vi.advanceTimersByTimeAsync(1_000);
  expect(makers.asked).toEqual(['own']);
});
