import { expect, test, vi } from 'vitest';

import { knowsServerTime, noteServerTime, serverNow } from './serverClock';

test("follows the server's clock, also when the phone's is set", () => {
  vi.useFakeTimers({ now: Date.parse('2026-03-10T12:00:00Z') });
  expect(knowsServerTime()).toBe(false);
  expect(serverNow().toISOString()).toBe('2026-03-10T12:00:00.000Z');

  // Two days fast. The quick answer knows the time better than the slow one.
  const now = Date.now();
  noteServerTime('2026-03-08T12:00:03Z', now, now + 8_000);
  noteServerTime('2026-03-08T12:00:00.100Z', now, now + 200);
  noteServerTime('2026-03-08T12:00:06Z', now, now + 9_000);
  expect(serverNow().toISOString()).toBe('2026-03-08T12:00:00.000Z');

  vi.setSystemTime(Date.parse('2026-03-08T13:00:00Z'));
  noteServerTime('2026-03-08T13:00:00Z', Date.now(), Date.now(), 1_000);
  expect(serverNow().toISOString()).toBe('2026-03-08T13:00:00.500Z');
  vi.useRealTimers();
});
