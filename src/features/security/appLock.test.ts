import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { newPhone } from '../../../test/phone';

const NOW = Date.parse('2026-05-01T12:00:00Z');
const FAILS = 'wendral_app_lock_pin_fails';

const start = () =>
  newPhone('phone', { backendUrl: 'http://127.0.0.1:9' }).start(async () => ({
    ...(await import('./appLockService')),
    ...(await import('./pinStore')),
    ...(await import('../../platform/secureStore')),
    ...(await import('../../services/appLockHold')),
  }));

let app: Awaited<ReturnType<typeof start>>;

beforeEach(async () => {
  app = await start();
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] });
});
afterEach(() => void vi.useRealTimers());

/** Types wrong PINs, each when it is looked at; returns the last one's pause. */
async function missed(times: number): Promise<number> {
  let pause = 0;
  for (let time = 0; time < times; time += 1) {
    vi.setSystemTime(Math.max(Date.now(), await app.pinPausedUntil()));
    const { ok, pausedUntil } = await app.checkAppLockPin('0000');
    expect(ok).toBe(false);
    pause = pausedUntil && pausedUntil - Date.now();
  }
  return pause;
}

test('every fifth wrong PIN pauses for longer, until a right or a new one', async () => {
  await app.setAppLockPin('1234');
  const pauses: number[] = [];
  for (let count = 1; count <= 35; count += 1) pauses.push(await missed(1));
  expect(pauses.filter((pause) => pause > 0)).toEqual(
    [30, 60, 120, 240, 480, 900, 900].map((seconds) => seconds * 1_000),
  );
  expect(pauses.findIndex((pause) => pause > 0)).toBe(4);

  // Neither counted nor looked at, also when it is the right one.
  const pausedUntil = Date.now() + 900_000;
  expect(await app.checkAppLockPin('1234')).toEqual({ ok: false, pausedUntil });
  expect(await app.pinPausedUntil()).toBe(pausedUntil);
  await app.setAppLockPin('4321');
  expect(await app.pinPausedUntil()).toBe(0);

  expect(await missed(4)).toBe(0);
  expect((await app.checkAppLockPin('4321')).ok).toBe(true);
  expect(await missed(4)).toBe(0);
  expect(await missed(1)).toBe(30_000);
  // The clock was a day ahead, and is right again: nobody waits for a day.
  vi.setSystemTime(NOW - 86_400_000);
  expect(await app.pinPausedUntil()).toBe(0);
});

test('what is no PIN is refused, and counts as no try', async () => {
  expect(await app.checkAppLockPin('1234')).toEqual({
    ok: false,
    pausedUntil: 0,
  });
  for (const text of ['', '123', '12345', '12a4', '١٢٣٤', '1234\n'])
    await expect(app.setAppLockPin(text)).rejects.toThrow(
      'The PIN must be 4 digits.',
    );
  expect(await app.hasAppLockPin()).toBe(false);

  await app.setAppLockPin('1234');
  for (const text of ['', '123', '12345'])
    expect((await app.checkAppLockPin(text)).ok).toBe(false);
  expect(await app.secureStore.getItemAsync(FAILS)).toBeNull();
  // A record that can't be read is none.
  for (const text of ['no JSON', 'null', '{"count":"4","until":"9e99"}']) {
    await app.secureStore.setItemAsync(FAILS, text);
    expect(await app.pinPausedUntil()).toBe(0);
    expect(await missed(1)).toBe(0);
  }
});

test('the lock is on only when it was switched on, and leaves nothing', async () => {
  const { isAppLockEnabled, secureStore } = app;
  expect(await isAppLockEnabled()).toBe(false);
  await secureStore.setItemAsync('ovu_wendral_app_lock_enabled', 'TRUE');
  expect(await isAppLockEnabled()).toBe(false);
  await app.setAppLockPin('1234');
  await app.setAppLockEnabled(true);
  expect(await isAppLockEnabled()).toBe(true);
  await missed(5);
  await app.disableAppLock();
  expect(await isAppLockEnabled()).toBe(false);
  expect(await app.hasAppLockPin()).toBe(false);
  expect(await app.pinPausedUntil()).toBe(0);
});

test('windows of the system hold it off until shortly after the last one', async () => {
  const { isAppLockHeld, withAppLockHeld } = app;
  expect(isAppLockHeld()).toBe(false);
  let close = () => undefined as void;
  const second = withAppLockHeld(
    () => new Promise((_, reject) => (close = () => reject(new Error('shut')))),
  );
  expect(await withAppLockHeld(async () => 'a photo')).toBe('a photo');
  vi.setSystemTime(NOW + 600_000);
  expect(isAppLockHeld()).toBe(true);
  close();
  await expect(second).rejects.toThrow('shut');
  vi.setSystemTime(NOW + 602_999);
  expect(isAppLockHeld()).toBe(true);
  vi.setSystemTime(NOW + 603_000);
  expect(isAppLockHeld()).toBe(false);
  // Nor does a clock that was set back hold it.
  vi.setSystemTime(NOW);
  expect(isAppLockHeld()).toBe(false);
});
