import { expect, test, vi } from 'vitest';

import { newPhone } from '../../test/phone';

test('what is taken back while others are being shown comes no more', async () => {
  const { newSchedule } = await newPhone('amal').start(
    () => import('./scheduledNotifications.web'),
  );
  const request = (_: string, job: () => Promise<void>) => job();
  vi.stubGlobal('navigator', { locks: { request } });
  const shown: string[] = [];
  const schedule = newSchedule(async ({ identifier }) => {
    shown.push(identifier);
    await schedule.removeAsync('second');
  });
  for (const identifier of ['first', 'second', 'third'])
    await schedule.addAsync(
      { identifier, title: '', body: '', data: {}, channel: 'messages' },
      new Date(),
    );
  schedule.follow();
  await expect.poll(() => schedule.listAsync()).toEqual([]);
  expect(shown).toEqual(['first', 'third']);
});
