import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { newGroup } from '../test/people';
import { clientOf } from './clientOf';
import { picture } from './phone';
import { openPhoneOf } from './signUp';
import { button, choose, readsAfter, seen, write } from './talk';

const showTodos = (page: Page) => page.getByRole('tab', { name: 'To-Do' });
const task = (page: Page, name: string | RegExp) =>
  seen(page.getByRole('checkbox', { name }));
const message = (page: Page, name: RegExp) =>
  seen(page.getByRole('article', { name }));

test('a task given in a group keeps what both change, and ends in its topic', async () => {
  const [{ page: amal }, { page: omar }] = await Promise.all([
    openPhoneOf('Amal Haddad'),
    openPhoneOf('Omar Darwish'),
  ]);
  await newGroup(await clientOf(amal), 'Harbour', [await clientOf(omar)]);
  await seen(amal.getByTestId('chat-row')).click();
  await seen(omar.getByTestId('chat-row')).click();
  const give = async (text: string) => {
    await write(amal, text);
    await choose(message(amal, new RegExp(text)), 'Add as a task');
    await button(amal, 'For Omar Darwish').click();
    await message(omar, new RegExp(`${text}.*Task for you`)).waitFor();
    await message(amal, new RegExp(`${text}.*Task for Omar`)).waitFor();
  };
  await write(amal, '#trip Where to?');
  await button(amal, '#trip').click();
  await give('Book the ferry');
  await give('Buy bread');
  for (const page of [amal, omar]) {
    await button(page, 'Go back').click();
    await showTodos(page).click();
    await task(page, /Book the ferry/).waitFor();
  }
  await task(omar, /Book the ferry, From Amal Haddad, Harbour/).waitFor();
  await picture(omar, 'todo-given');

  await Promise.all([amal, omar].map((it) => it.context().setOffline(true)));
  await choose(task(amal, /Book the ferry/), 'Edit');
  await amal.getByTestId('todo-rename-input').fill('Book two cabins');
  await button(amal, 'Save').click();
  await choose(task(omar, /Book the ferry/), 'Set a due date');
  await button(omar, 'Save').click();
  await task(omar, /Book the ferry, Today/).waitFor();
  await Promise.all([amal, omar].map((it) => it.context().setOffline(false)));
  for (const page of [amal, omar])
    await task(page, /Book two cabins, Today/).waitFor();

  await omar.context().setOffline(true);
  await task(omar, /Buy bread/).click();
  await button(omar, 'Close & post').click();
  await omar.getByText('Completed (1)').waitFor();
  await readsAfter(amal, 'It is no longer on their list.', () =>
    choose(task(amal, /Buy bread/), 'Unassign'),
  );
  await omar.context().setOffline(false);
  await omar.getByText('Completed (1)').waitFor({ state: 'detached' });

  await task(omar, /Book two cabins/).click();
  await omar.getByLabel('Add a closing comment…').fill('We leave at nine');
  const choosing = omar.waitForEvent('filechooser');
  await button(omar, 'Attach a file').click();
  await (
    await choosing
  ).setFiles({
    name: 'tickets.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from('Two cabins'),
  });
  await omar.getByText('tickets.txt').waitFor();
  await picture(omar, 'todo-close');
  await readsAfter(omar, 'Closed. Posted in Harbour under #trip.', () =>
    button(omar, 'Close & post').click(),
  );
  await amal.getByText('Completed (1)').click();
  await expect
    .poll(() => task(amal, /Book two cabins/).getAttribute('aria-checked'))
    .toBe('true');
  await picture(amal, 'todo-closed');

  await amal.getByRole('tab', { name: 'Chats' }).click();
  await seen(amal.getByTestId('chat-row')).click();
  await button(amal, '#trip').click();
  await message(amal, /Book two cabins\s+We leave at nine/).waitFor();
  await seen(amal.getByText('tickets.txt')).first().waitFor();
  await message(amal, /Book the ferry.*Done · Omar/).waitFor();
  await picture(amal, 'todo-posted');

  await button(amal, 'Go back').click();
  await choose(seen(amal.getByTestId('chat-row')), 'Exit and delete');
  await amal
    .getByRole('dialog', { name: 'Exit "Harbour"?' })
    .getByRole('button', { name: 'Exit and delete' })
    .click();
  await amal.getByTestId('chat-row').waitFor({ state: 'detached' });
  await showTodos(amal).click();
  await choose(task(amal, /Book two cabins/), 'Open chat');
  await amal.getByText('You are no longer in this chat.').waitFor();
});
