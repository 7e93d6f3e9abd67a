import { test } from 'vitest';

import { middleOf, within } from '../../test/measure';
import { watchFrames } from '../frames';
import { openPhoneInUse, pause } from '../phoneInUse';
import { button } from '../talk';

const BACKUPS = 3;
/** For what a start leaves for later, and until the word of the last backup goes. */
const REST_MS = 10_000;

test('nothing stutters while 100,000 messages are backed up', async () => {
  const { page, close } = await openPhoneInUse({ watch: watchFrames });
  await page.getByRole('tab', { name: 'Settings' }).click();
  await button(page, 'Chat backup').click();
  const longest: number[] = [];
  const times: number[] = [];
  for (let count = 0; count < BACKUPS; count += 1) {
    await pause(REST_MS);
    await page.evaluate(watchFrames);
    const since = performance.now();
    await button(page, 'Back up').click();
    await page.getByText('Backed up.').waitFor({ timeout: 300_000 });
    times.push(performance.now() - since);
    longest.push(await page.evaluate(() => longestFrame));
  }
  close();
  console.info(`backup: ${Math.round(middleOf(times))} ms`);
  within('longest frame during a backup', middleOf(longest), 50, 'ms');
});
