import { randomUUID } from 'node:crypto';

import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { done, newGroup, signUp as newPerson } from '../test/people';
import { clientOf } from './clientOf';
import { picture } from './phone';
import { openPhoneOf } from './signUp';
import { button, choose, readsAfter, seen } from './talk';

const task = (page: Page, name: RegExp | string) =>
  page.getByRole('checkbox', { name });
const openTasks = (page: Page) =>
  page.getByRole('tab', { name: 'To-Do' }).click();

const dayFromNow = (days: number) =>
  new Date(Date.now() + days * 86_400_000).toISOString();

test('tasks are typed one after another, put off, ticked off and cleared away', async () => {
  const { page } = await openPhoneOf('Amal Haddad');
  await openTasks(page);
  await page.getByText('Nothing to do').waitFor();
  await picture(page, 'todo-empty');
  await page.getByTestId('todo-input').click();
  for (const title of ['Buy lemons', 'Call the plumber', 'Water the garden']) {
    await page.keyboard.type(title);
    await page.keyboard.press('Enter');
    await task(page, title).waitFor();
  }
  await page.getByText('3 open').waitFor();

  const lemons = task(page, /Buy lemons/);
  await choose(lemons, 'Set a due date');
  await picture(page, 'todo-day');
  await button(page, 'Save').click();
  await task(page, 'Buy lemons, Today').waitFor();
  await choose(lemons, 'Edit');
  await page.getByTestId('todo-rename-input').fill('Buy limes');
  await button(page, 'Save').click();
  await task(page, 'Buy limes, Today').waitFor();

  await task(page, 'Call the plumber').click();
  await task(page, 'Water the garden').press('Space');
  await page.getByText('Completed (2)').click();
  const plumber = task(page, 'Call the plumber');
  expect(await plumber.isChecked()).toBe(true);
  await picture(page, 'todo-completed');
  await plumber.click();
  await page.getByText('Completed (1)').waitFor();
  await button(page, 'Clear completed').click();
  await task(page, 'Water the garden').waitFor({ state: 'detached' });
  await page.reload();
  await page.getByText('2 open').waitFor();
});

test('a task of a group is closed with a comment and a file under its topic', async () => {
  const { page } = await openPhoneOf('Amal Haddad');
  const amal = await clientOf(page);
  const omar = await newPerson('omar');
  const group = await newGroup(amal, 'Harbour', [omar]);
  await page.getByText('Harbour').waitFor();
  const give = (title: string, due_at: string | null = null) =>
    done(
      omar.client.from('todos').insert({
        ...{ id: randomUUID(), title, due_at, done: false },
        ...{ owner_id: omar.id, assignee_id: amal.id, conversation_id: group },
        ...{ created_at: dayFromNow(-3), updated_at: dayFromNow(-3) },
      }),
    );
  await give('#boat Paint the hull', dayFromNow(-2));
  await openTasks(page);
  const hull = task(page, /Paint the hull.*Overdue.*Harbour/);
  await hull.waitFor();
  await picture(page, 'todo-given');
  await button(page, 'Next week').click();
  await button(page, 'Next week').waitFor({ state: 'detached' });

  await task(page, /Paint the hull/).click();
  await page.getByTestId('todo-comment').fill('Blue, as agreed');
  const choosing = page.waitForEvent('filechooser');
  await page.getByTestId('todo-attach').click();
  await (
    await choosing
  ).setFiles({
    name: 'bill.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.from('%PDF-1.4'),
  });
  await page.getByText('bill.pdf').waitFor();
  await picture(page, 'todo-close');
  await readsAfter(page, 'Closed. Posted in Harbour under #boat.', () =>
    button(page, 'Close & post').click(),
  );
  await page.getByText('Completed (1)').waitFor();
  await page.getByRole('tab', { name: 'Chats' }).click();
  await page.getByText('Harbour').first().click();
  await seen(page.getByText('Blue, as agreed')).first().waitFor();
  await picture(page, 'todo-posted');
});
