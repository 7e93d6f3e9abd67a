import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';

import { done } from '../test/people';
import { clientOf } from './clientOf';
import { openToldPhone, press, trayOf } from './notifications/tray';
import { picture } from './phone';
import { signUp } from './signUp';
import { button, choose, seen } from './talk';

/** What browsers keep for its time. */
const SCHEDULED = 'kv:ovu_scheduled_notifications';
type Kept = { notification: { body: string } };

const showTodos = (page: Page) => page.getByRole('tab', { name: 'To-Do' });
const task = (page: Page, name: string | RegExp) =>
  seen(page.getByRole('checkbox', { name }));

/** Chooses a day from now. */
async function chooseDay(page: Page, name: string, days: number) {
  await choose(task(page, name), 'Set a due date');
  const day = new Date();
  day.setDate(day.getDate() + days);
  await page
    .getByLabel('Date', { exact: true })
    .fill(day.toLocaleDateString('sv'));
  await button(page, 'Save').click();
}

test('somebody is reminded of their own tasks while another account is open', async () => {
  const { page } = await openToldPhone('Omar Darwish');
  const { client, id } = await clientOf(page);
  const yesterday = new Date(Date.now() - 86_400_000).toISOString();
  await done(
    client
      .from('todos')
      .insert({
        id: crypto.randomUUID(),
        owner_id: id,
        assignee_id: id,
        title: 'Water the figs',
        due_at: yesterday,
      })
      .select(),
  );
  await showTodos(page).click();
  await task(page, 'Water the figs, Overdue').waitFor();
  for (const title of ['Paint the boat', 'Pay the rent']) {
    await page.getByLabel('Add a task…').fill(title);
    await page.keyboard.press('Enter');
    await chooseDay(page, title, 1);
    await task(page, `${title}, Tomorrow`).waitFor();
  }
  await picture(page, 'todo-own');
  await button(page, 'This evening').click();
  await button(page, 'This evening').waitFor({ state: 'detached' });
  await task(page, /Pay the rent/).click();
  await page.getByText('Completed (1)').waitFor();
  await page.reload();
  await task(page, /Water the figs, To/).waitFor();
  await task(page, 'Paint the boat, Tomorrow').waitFor();
  // Reminders follow a while after a page has opened.
  const reminded = () =>
    page.evaluate((item) => {
      const all = JSON.parse(localStorage.getItem(item) ?? '[]') as Kept[];
      return all.map(({ notification }) => notification.body).sort();
    }, SCHEDULED);
  await expect.poll(reminded).toEqual(['Paint the boat', 'Water the figs']);

  await page.getByRole('tab', { name: 'Settings' }).click();
  await button(page, 'Accounts').click();
  await page.getByTestId('accounts-add').click();
  await signUp(page, 'Omar at work');
  // The next opening finds all of them due.
  await page.evaluate((item) => {
    const all = JSON.parse(localStorage.getItem(item) ?? '[]') as Kept[];
    const due = all.map((one) => ({ ...one, at: Date.now() }));
    localStorage.setItem(item, JSON.stringify(due));
  }, SCHEDULED);
  await page.goto(inject('appUrl'));
  const reminders = async () => (await trayOf(page)).sort();
  await expect.poll(reminders).toEqual([
    ['✅ To-Do', 'Paint the boat'],
    ['✅ To-Do', 'Water the figs'],
  ]);
  await press(page, 'Paint the boat');
  await task(page, 'Paint the boat, Tomorrow').waitFor();

  await page.getByText('Clear completed').click();
  await page.getByText('Completed (1)').waitFor({ state: 'detached' });
  await picture(page, 'todo-cleared');
});
