import { expect, test } from 'vitest';

import { newPhone } from '../../test/phone';

const phone = newPhone('updates', { backendUrl: '' });
const app = await phone.start(async () => ({
  ...(await import('./updates')),
  ...(await import('../startup/incomingLinks')),
}));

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
  const opened = app.redirectSystemPath({ path, initial: false });
  expect(opened).toBe(isForTests ? null : path);
  expect(await app.handleTestUpdatesLink(path)).toBe(false);
});
