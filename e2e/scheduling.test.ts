import { expect, test } from 'vitest';

import { newGroup, signUp } from '../test/people';
import { clientOf } from './clientOf';
import { picture } from './phone';
import { openPhoneOf } from './signUp';
import { button, field, readsAfter, seen, write } from './talk';
import { twoInChat } from './twoInChat';

test('a text is scheduled, changed and cancelled', async () => {
  const { amal } = await twoInChat();
  await write(amal, 'See you');
  await field(amal).fill('Good morning from Israel');
  await button(amal, 'Schedule message').click();
  await button(amal, 'OK').click();
  // Late in the evening it proposes the next day.
  const today = await amal.evaluate(() => new Date().toLocaleDateString('sv'));
  await amal.getByLabel('Date', { exact: true }).fill(today);
  await amal.getByLabel('Time', { exact: true }).fill('00:00');
  await button(amal, 'Schedule').click();
  await amal.getByText('Choose a time at least a minute from now.').waitFor();
  await button(amal, 'Tomorrow 9 AM').click();
  await amal.getByText('Sends tomorrow at 09:00').waitFor();
  await picture(amal, 'schedule');

  await amal.context().setOffline(true);
  await button(amal, 'Schedule').click();
  await amal.getByText('Could not schedule message').waitFor();
  await amal.context().setOffline(false);
  await button(amal, 'OK').click();
  expect(await field(amal).inputValue()).toBe('Good morning from Israel');
  await readsAfter(amal, 'Message scheduled.', () =>
    button(amal, 'Schedule').click(),
  );
  await expect.poll(() => field(amal).inputValue()).toBe('');
  // One can write on at once.
  await expect
    .poll(() => field(amal).evaluate((it) => it === document.activeElement))
    .toBe(true);

  await amal.goto(new URL('/settings/scheduled', amal.url()).href);
  await button(amal, 'Edit').click();
  const edited = amal.getByRole('textbox', { name: 'Edit scheduled message' });
  expect(await edited.inputValue()).toBe('Good morning from Palestine');
  await edited.fill('Good morning, dear Omar');
  await amal.getByLabel('Time', { exact: true }).fill('10:15');
  await picture(amal, 'scheduled-edit');
  await button(amal, 'Save').click();
  await edited.waitFor({ state: 'detached' });
  await amal.getByText('Good morning, dear Omar').waitFor();
  await amal.getByText(/10:15$/).waitFor();
  await picture(amal, 'scheduled');

  await button(amal, 'Cancel').click();
  await button(amal, 'Cancel message').click();
  await amal.getByText('No scheduled messages').waitFor();
});

test('a text that is scheduled in a topic says where it goes', async () => {
  const { page } = await openPhoneOf('Amal Haddad');
  await newGroup(await clientOf(page), 'Harbour', [await signUp('omar')]);
  await seen(page.getByTestId('chat-row')).click();
  await write(page, '#trip Where to?');
  await button(page, '#trip').click();
  await field(page).fill('Good morning');
  await button(page, 'Schedule message').click();
  await readsAfter(page, 'Message scheduled.', () =>
    button(page, 'Schedule').click(),
  );
  await page.goto(new URL('/settings/scheduled', page.url()).href);
  await page.getByText('#trip Good morning').waitFor();
  await page.getByText('Harbour').waitFor();
});
