import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { newGroup, signUp as newPerson } from '../test/people';
import { clientOf } from './clientOf';
import { picture } from './phone';
import { openPhoneOf } from './signUp';
import { button, readsAfter, seen } from './talk';

async function attach(page: Page, option: string): Promise<void> {
  await button(page, 'Attach a file').click();
  await button(page, 'Don’t allow').click();
  await button(page, option).click();
}

test('what is made for a group leads out of its topic, and a business profile waits for what is stored', async () => {
  const { page } = await openPhoneOf('Amal Haddad');
  const amal = await clientOf(page);
  await newGroup(amal, 'Harbour', [await newPerson('omar')]);
  await page.getByText('Harbour').click();
  await button(page, 'New topic').click();
  await page.getByPlaceholder('Topic name').fill('trip');
  await button(page, 'Create').click();

  // It comes a moment after the sheet has gone, and scrolls there.
  const untilKeyboardIsThere = () =>
    expect
      .poll(() =>
        page
          .getByTestId('create-item-title')
          .evaluate((field) => field === document.activeElement),
      )
      .toBe(true);
  await attach(page, 'Poll');
  // The keyboard leads from field to field, and makes room for more.
  const type = async (...words: string[]) => {
    for (const text of words) {
      await page.keyboard.type(text);
      await page.keyboard.press('Enter');
    }
  };
  await untilKeyboardIsThere();
  await type('Where?', 'Sea', 'City');
  await page.getByLabel('Option 3', { exact: true }).fill('Home');
  await picture(page, 'items-poll');
  await readsAfter(page, 'Sent to the whole chat, not to #trip.', () =>
    button(page, 'Create poll').click(),
  );
  await seen(page.getByTestId('create-item-title')).waitFor({
    state: 'detached',
  });
  await picture(page, 'items-sent');

  await attach(page, 'Event');
  await untilKeyboardIsThere();
  await page.getByTestId('create-item-title').fill('Dinner');
  const start = page.getByTestId('create-item-start');
  await start.fill('٢٠٢٧-٠٢-٣٠ ١٨:٣٠');
  await picture(page, 'items-no-such-day');
  await button(page, 'Create event').click();
  await page.getByText('Could not create event').waitFor();
  await button(page, 'OK').click();
  await start.click();
  await start.fill('٢٠٢٧-٠٢-٢٨ ١٨:٣٠');
  await page
    .getByText('Sun, 28 Feb 2027')
    .or(page.getByText('Sun, Feb 28, 2027'))
    .waitFor();
  await page.getByLabel('Date', { exact: true }).focus();
  await page.keyboard.type('12122028');
  await expect.poll(() => start.inputValue()).toBe('2028-12-12T18:30');
  await picture(page, 'items-event');
  await button(page, 'Create event').click();
  await start.waitFor({ state: 'detached' });

  // Nothing is taken before the stored profile is there: it would be erased.
  await page.goto(new URL('/settings/business', page.url()).href);
  const category = page.getByTestId('business-category');
  await category.fill('Bakery');
  await button(page, 'Save business profile').click();
  await page.getByText('Your business profile has been updated.').waitFor();
  await page.route('**/business_profiles*', (route) => route.abort());
  await page.reload();
  await page.getByText('Could not load your business profile').waitFor();
  expect(await category.count()).toBe(0);
  await page.unroute('**/business_profiles*');
  await button(page, 'Try again').click();
  await expect.poll(() => category.inputValue()).toBe('Bakery');
});
