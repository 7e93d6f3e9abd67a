import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { openPhone, picture } from '../phone';
import { openPhoneOf, signIn, signUp } from '../signUp';
import {
  button,
  clipboardOf,
  findByUsername,
  readsAfter,
  write,
} from '../talk';
import { twoInChat } from '../twoInChat';
import { backUp, openBackups, openChat, said, tab, toChats } from './backups';
import { filesOn, letGoOfFiles, photosIn, sendPhoto } from './photos';

/** Presses the button of a dialog that asks first. */
const confirm = (page: Page, name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true }).click();

const rows = (page: Page) => page.getByTestId('backup-row');

test('an earlier backup comes back while somebody writes, and nothing is missing', async () => {
  const { amal: omar, omar: amal } = await twoInChat();
  await write(omar, 'Before the backup');
  await amal.getByTestId('chat-row').getByText('Before').waitFor();
  await openBackups(amal);
  await backUp(amal);
  await toChats(amal);
  await openChat(amal);
  await sendPhoto(omar, 'blue');
  await write(amal, 'What a sea');
  await said(omar, 'What a sea').waitFor();
  await expect.poll(() => filesOn(amal)).toEqual(['blue']);
  await letGoOfFiles(omar);

  await toChats(amal);
  await openBackups(amal);
  await rows(amal).getByRole('button', { name: 'Restore' }).click();
  const restarted = readsAfter(amal, 'Your chats are back', () =>
    confirm(amal, 'Restore'),
  );
  for (let text = 1; text <= 10; text += 1) await write(omar, `Wave ${text}.`);
  await restarted;
  await openChat(amal);
  for (let text = 1; text <= 10; text += 1)
    await said(amal, `Wave ${text}.`).waitFor();
  for (const text of ['Before the backup', 'What a sea'])
    await said(amal, text).waitFor();
  expect(await photosIn(amal, 'Open image')).toEqual(['blue']);
  expect(await filesOn(amal)).toEqual(['blue']);
  expect(await amal.getByText('No longer available').count()).toBe(0);
});

const PASSPHRASE = 'Eight grey gulls';

test('a passphrase opens the backups while it is set, and each account has its own', async () => {
  const [{ page: first, phone }, { page: omar, username }] = await Promise.all([
    openPhoneOf('Amal Haddad'),
    openPhoneOf('Omar Darwish'),
  ]);
  await findByUsername(first, username, 'Omar Darwish');
  await write(first, 'Gulls everywhere');
  await omar.getByTestId('chat-row').waitFor();
  await toChats(first);
  await openBackups(first);
  await first.getByTestId('backup-passphrase').fill(PASSPHRASE);
  await readsAfter(first, 'Backups now use your passphrase.', () =>
    button(first, 'Use this passphrase').click(),
  );
  await backUp(first);
  await rows(first).getByText('passphrase').waitFor();
  await first.context().close();

  const { page: second, context } = await openPhone();
  await signIn(second, phone);
  const secret = second.getByTestId('restore-secret');
  await secret.fill('Eight grey seals');
  await second.getByTestId('restore-backup').click();
  await second.getByText('Incorrect passphrase').waitFor();
  await picture(second, 'backup-passphrase');
  await secret.fill(PASSPHRASE);
  await second.getByTestId('restore-backup').click();
  await second.getByTestId('restore-done').click();
  await second.getByTestId('chat-row').waitFor();
  await openBackups(second);
  await second.getByTestId('remove-passphrase').click();
  await confirm(second, 'Remove');
  await backUp(second);
  await rows(second).getByText('end-to-end encrypted').waitFor();
  await picture(second, 'backup-two-kinds');
  const old = rows(second).filter({ hasText: 'passphrase' });
  await old.getByRole('button', { name: 'Delete' }).click();
  await confirm(second, 'Delete');
  await old.waitFor({ state: 'detached' });
  await button(second, 'Copy').click();
  const code = await clipboardOf(second);
  await context.close();

  const { page: third } = await openPhone();
  await signIn(third, phone);
  await third.getByTestId('skip-restore').click();
  await third.getByTestId('chat-row').waitFor();
  await third.reload();
  await third.getByTestId('chat-row').waitFor();
  await tab(third, 'Settings').click();
  await button(third, 'Accounts').click();
  await third.getByTestId('accounts-add').click();
  await signUp(third, 'Amal at work');
  await openBackups(third);
  await third.getByText('No backups yet').waitFor();
  await backUp(third);
  await button(third, 'Copy').click();
  await expect.poll(() => clipboardOf(third)).toMatch(/^(\w{4}-){5}\w{4}$/);
  expect(await clipboardOf(third)).not.toBe(code);
});
