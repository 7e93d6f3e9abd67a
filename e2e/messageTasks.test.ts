/*
 * Takes one message through the life of a task on two phones: refused while Omar has not written,
 * given once he has, seen by both, and taken back by Amal. The order matters, as his answer in the
 * middle is what turns the refusal into a success.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { picture } from './phone';
import { button, choose, readsAfter, write } from './talk';
import { twoInChat } from './twoInChat';

test('a message becomes a task, which both see in the chat until it is taken back', async () => {
  const { amal, omar } = await twoInChat();
  await write(amal, 'Book the ferry');
  await omar.getByText('Amal Haddad').click();
  const message = (page: Page) =>
    page.getByRole('article', { name: /Book the ferry/ });
  // Exact, because the notice “Added as a task for Omar Darwish.” would otherwise match “Task for
  // Omar” as well.
  const badge = (page: Page, text: string) =>
    page.getByText(text, { exact: true });

  // So far he has only read what she writes.
  await choose(message(amal), 'Add as a task');
  await button(amal, 'For Omar Darwish').click();
  await amal.getByText(/once they have written to you/).waitFor();
  await picture(amal, 'task-refused');
  await button(amal, 'OK').click();
  // A refused task must leave no badge behind.
  await badge(amal, 'Task for Omar').waitFor({ state: 'detached' });
  await write(omar, 'Gladly');
  // Amal's phone has to know of his answer before she tries again.
  await amal.getByText('Gladly').waitFor();

  await choose(message(amal), 'Add as a task');
  await button(amal, 'For me').waitFor();
  await picture(amal, 'task-for-whom');
  await readsAfter(amal, 'Added as a task for Omar Darwish.', () =>
    button(amal, 'For Omar Darwish').click(),
  );
  await badge(amal, 'Task for Omar').waitFor();
  await badge(omar, 'Task for you').waitFor();
  await picture(omar, 'task-in-chat');
  expect(await message(omar).getAttribute('aria-label')).toContain(
    'Task for you',
  );

  await choose(message(omar), 'Add as a task');
  await omar.getByText('Only the person who gave it can unassign it').waitFor();
  await picture(omar, 'task-already');
  // The notice is already up, so a single count is enough to show that he is offered no way to
  // unassign.
  expect(await button(omar, 'Unassign').count()).toBe(0);
  await button(omar, 'OK').click();

  await choose(message(amal), 'Add as a task');
  await amal.getByText('This message is a task for Omar Darwish.').waitFor();
  await readsAfter(amal, 'Task unassigned.', () =>
    button(amal, 'Unassign').click(),
  );
  await badge(amal, 'Task for Omar').waitFor({ state: 'detached' });
  await badge(omar, 'Task for you').waitFor({ state: 'detached' });
});
