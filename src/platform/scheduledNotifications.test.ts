import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { newPhone } from '../../test/phone';
import type { NewNotification } from './notifications.types';

beforeEach(() => {
  const request = (_: string, job: () => Promise<void>) => job();
  vi.stubGlobal('navigator', { locks: { request } });
});
afterEach(() => vi.useRealTimers());

async function scheduleOf(post: (due: NewNotification) => Promise<void>) {
  const { newSchedule } = await newPhone('amal').start(
    () => import('./scheduledNotifications.web'),
  );
  const schedule = newSchedule(post);
  const add = (identifier: string) =>
    schedule.addAsync(
      { identifier, title: '', body: '', data: {}, channel: 'messages' },
      new Date(),
    );
  return { ...schedule, add };
}

test('what is taken back while others are being shown comes no more', async () => {
  const shown: string[] = [];
  const schedule = await scheduleOf(async ({ identifier }) => {
    shown.push(identifier);
    await schedule.removeAsync('second');
  });
  for (const identifier of ['first', 'second', 'third'])
    await schedule.add(identifier);
  schedule.follow();
  await expect.poll(() => schedule.listAsync()).toEqual([]);
  expect(shown).toEqual(['first', 'third']);
});

test('what the browser could not show at its time comes a little later', async () => {
  const post = vi.fn(async () => undefined);
  post.mockRejectedValueOnce(new Error('Nobody answers'));
  const schedule = await scheduleOf(post);
  vi.useFakeTimers();
  await schedule.add('late');
  schedule.follow();
  await vi.advanceTimersByTimeAsync(1_000);
  expect(post).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await schedule.listAsync()).toEqual([]);
});
