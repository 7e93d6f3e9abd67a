import type { Page } from 'playwright-core';
import { inject, test } from 'vitest';

import { openPhone, picture } from '../phone';
import { openPhoneOnDisk } from '../phoneOnDisk';
import { moveIn, openPhoneOf, signIn } from '../signUp';
import { button, findByUsername, write } from '../talk';
import { backUp, openBackups, openChat, said, toChats } from './backups';

const NO_ROOM = /enough free space/;
/** Less than a database takes, and enough for a message. */
const LEFT_BYTES = 200_000;

/** Until the returned function is called. */
async function fillUp(page: Page): Promise<() => Promise<void>> {
  const browser = await page.context().newCDPSession(page);
  const used = await page.evaluate(
    async () => (await navigator.storage.estimate()).usage ?? 0,
  );
  await browser.send('Storage.overrideQuotaForOrigin', {
    origin: new URL(page.url()).origin,
    quotaSize: used + LEFT_BYTES,
  });
  return () => browser.detach();
}

test('a phone without room for a backup says so, and messages go on', async () => {
  // A private profile is told otherwise that its disk is full.
  const amal = await openPhoneOnDisk(inject('appUrl'));
  await moveIn(amal, 'Amal Haddad');
  const { page: omar, username } = await openPhoneOf('Omar Darwish');
  await findByUsername(amal, username, 'Omar Darwish');
  await write(amal, 'Before the backup');
  await openChat(omar);
  await said(omar, 'Before the backup').waitFor();

  await toChats(amal);
  await openBackups(amal);
  const makeRoom = await fillUp(amal);
  await amal.getByTestId('back-up').click();
  await amal.getByRole('dialog').getByText(NO_ROOM).waitFor();
  await picture(amal, 'backup-no-room');
  await makeRoom();
  await button(amal, 'OK').click();
  await button(amal, 'Go back').click();
  await amal.getByRole('tab', { name: 'Chats' }).click();
  await openChat(amal);
  await write(amal, 'After the backup');
  await said(omar, 'After the backup').waitFor();
});

test('a new phone without room for its backup says so, and takes it once there is', async () => {
  const { page: lost, phone, context } = await openPhoneOf('Amal Haddad');
  await openBackups(lost);
  await backUp(lost);
  await button(lost, 'Copy').click();
  const code = await lost.evaluate(() => navigator.clipboard.readText());
  await context.close();

  const { page } = await openPhone();
  await signIn(page, phone);
  await page.getByTestId('restore-secret').fill(code);
  const makeRoom = await fillUp(page);
  await page.getByTestId('restore-backup').click();
  await page.getByText(NO_ROOM).waitFor();
  await picture(page, 'restore-no-room');
  await makeRoom();
  await page.getByTestId('restore-backup').click();
  await page.getByTestId('restore-done').click();
  await page.getByRole('tab', { name: 'Chats' }).waitFor();
});
