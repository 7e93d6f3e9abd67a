import type { Page } from 'playwright-core';
import { inject, test } from 'vitest';

import { newPhone, picture } from '../phone';
import { openPhoneOf, signIn } from '../signUp';
import { button } from '../talk';

const PASSPHRASE = 'the harbour at night';

async function openBackups(page: Page): Promise<void> {
  await page.getByRole('tab', { name: 'Settings' }).click();
  await button(page, 'Chat backup').click();
}

test('a passphrase stays the one that opens backups, also after a change of phones', async () => {
  const { page, phone } = await openPhoneOf('Amal Haddad');
  await openBackups(page);
  await page.getByTestId('backup-passphrase').fill(PASSPHRASE);
  await button(page, 'Use this passphrase').click();
  await page.getByTestId('back-up').click();
  await page.getByTestId('backup-row').getByText('passphrase').waitFor();

  const next = (await newPhone()).page;
  await next.goto(inject('appUrl'));
  await signIn(next, phone);
  await next.getByTestId('restore-secret').fill(PASSPHRASE);
  await picture(next, 'passphrase');
  await next.getByTestId('restore-backup').click();
  await next.getByTestId('restore-done').click();
  await openBackups(next);
  await next.getByText('On. You need it to restore').waitFor();
});
