import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';

import { openPhone } from '../phone';
import { signUp } from '../signUp';
import { button, write } from '../talk';
import { press, setHidden, trayOf } from './tray';

/** Its owner wants to be told. */
async function openToldPhone(settings?: Parameters<typeof openPhone>[0]) {
  const { page, context } = await openPhone(settings);
  await context.grantPermissions(['notifications']);
  return page;
}

/** Finds somebody by number, and calls them by this name from then on. */
async function saveContact(page: Page, phone: string, name: string) {
  await button(page, 'New chat').click();
  await button(page, 'Find friends from your contacts').click();
  await page.getByTestId('find-friends-allow').click();
  await page.getByRole('textbox').fill(`${name} ${phone}`);
  await button(page, 'Allow').click();
  await button(page, `Message ${name}`).click();
}

const message = (page: Page, text: string) =>
  page.getByRole('article', { name: text });

test('messages are read, answered and opened in their notifications', async () => {
  const [amal, omar] = await Promise.all([openToldPhone(), openToldPhone()]);
  const [{ phone }] = await Promise.all([
    signUp(amal, 'Amal Haddad'),
    signUp(omar, 'Omar Darwish'),
  ]);
  await saveContact(omar, phone, 'My sister');
  await write(omar, 'Hello');
  await amal.getByTestId('chat-row').click();
  await omar.goto(inject('appUrl'));
  const tray = expect.poll(() => trayOf(omar));
  const from = (text: string) => ['My sister', text, 'Reply'];

  await setHidden(omar, true);
  await write(amal, 'When are you coming?');
  await tray.toEqual([from('When are you coming?')]);

  const requests: string[] = [];
  omar.on('request', (request) => requests.push(request.postData() ?? ''));
  await omar.context().setOffline(true);
  await press(omar, 'When are you coming?', 'At nine');
  await tray.toEqual([]);
  await omar.context().setOffline(false);
  await message(amal, 'At nine').waitFor();
  expect(requests.join()).not.toContain('At nine');

  await write(amal, 'Which boat?');
  await tray.toEqual([from('Which boat?')]);
  await press(omar, 'Which boat?');
  await setHidden(omar, false);
  await message(omar, 'Which boat?').waitFor();
  expect(await message(omar, 'At nine').count()).toBe(1);

  await setHidden(omar, true);
  const words = ['One', 'two', 'three', 'four', 'five', 'six', 'seven'];
  for (const word of words) await write(amal, word);
  await tray.toEqual([
    ...words.slice(2).map(from),
    ['My sister', '+2 more messages'],
  ]);
  await setHidden(omar, false);
  await tray.toEqual([]);
});
