import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';

import { editDatabase } from '../../../../e2e/phoneDatabase';
import {
  openPhoneInUse,
  pause,
  type PhoneInUse,
} from '../../../../e2e/phoneInUse';
import { button } from '../../../../e2e/talk';
import { middleOf, within } from '../../../../test/measure';

const FEW = 10;
const MANY = 1_000;
const OPENINGS = 7;

let phone: PhoneInUse;
let page: Page;

beforeAll(async () => {
  phone = await openPhoneInUse({ watch: () => undefined });
  page = phone.page;
}, 300_000);

afterAll(() => phone?.close());

/** Runs in the page: from pressing the row until the first cards can be seen. */
async function openStarred(): Promise<number> {
  const row = [...document.querySelectorAll('[role=button]')].find(
    ({ textContent }) => textContent?.includes('Starred Messages'),
  ) as HTMLElement;
  const since = performance.now();
  row.click();
  while (!document.querySelector('[data-testid=starred-message]'))
    await new Promise(requestAnimationFrame);
  // The next frame begins when these can be seen.
  await new Promise(requestAnimationFrame);
  return performance.now() - since;
}

/** All over the years, as people star them. */
async function timeWith(starred: number): Promise<number> {
  await editDatabase(page, (database) => {
    database.exec(`UPDATE messages SET starred = 0 WHERE starred = 1;
      UPDATE messages SET starred = 1 WHERE id IN (
        SELECT id FROM messages ORDER BY rowid * 7919 % 100003 LIMIT ${starred})`);
  });
  await page.getByTestId('chat-row').first().waitFor();
  await page.getByRole('tab', { name: 'Settings' }).click();
  await pause(5_000);
  // The recovery code's reminder comes at one of the starts, over the settings.
  const later = button(page, 'Later');
  if (await later.isVisible()) await later.click();
  await phone.slowDown();
  const times: number[] = [];
  for (let opening = 0; opening < OPENINGS; opening += 1) {
    times.push(await page.evaluate(openStarred));
    await pause(2_000);
    await button(page, 'Go back').click();
    const cards = page.getByTestId('starred-message');
    await cards.first().waitFor({ state: 'detached' });
    await pause(1_000);
  }
  await phone.speedUp();
  console.info(`${starred} stars: ${times.map(Math.round).join(' ')} ms`);
  return middleOf(times);
}

test('a thousand stars are there as soon as ten', async () => {
  const few = await timeWith(FEW);
  const many = await timeWith(MANY);
  within(`first of ${MANY} starred messages`, many, 600, 'ms');
  within('… beside ten', many / few, 1.2);
});
