import { expect, inject, test } from 'vitest';

import { signIn } from '../src/i18n/en/signIn';
import { done, signUp } from '../test/people';
import { clientOf } from './clientOf';
import { picture, SMALL_PHONE } from './phone';
import { openPhoneOf } from './signUp';
import { button } from './talk';

test('an administrator bans whom a report names, whatever stands in it', async () => {
  const [rana, dina, omar] = await Promise.all([
    openPhoneOf('Rana Khoury'),
    openPhoneOf('Dina \u202eKhalil'),
    signUp('Omar'),
  ]);
  const { id } = await clientOf(dina.page);
  const words = 'اشتر الآن\n'.repeat(400);
  await done(
    omar.client.from('user_reports').insert({
      ...{ reported_user_id: id, reason: 'spam' },
      ...{ message_text: words, details: words },
    }),
  );
  const server = inject('backendUrl');
  await fetch(`${server}/local/admins/${rana.phone.slice(1)}`, {
    method: 'POST',
  });

  const { page } = rana;
  await page.goto(new URL('/settings', page.url()).href);
  await page.getByText('Admin dashboard').click();
  const banning = button(page, 'Ban this account');
  const report = page
    .locator('div', { hasText: `@${dina.username}` })
    .filter({ has: banning })
    .last();
  await report.scrollIntoViewIfNeeded();
  expect((await report.boundingBox())?.height).toBeLessThan(SMALL_PHONE.height);
  await picture(page, 'admin-report');
  await report.getByRole('button', { name: 'Ban this account' }).click();
  await page.getByText('Ban Dina Khalil?').waitFor();
  await button(page, 'Ban').click();
  await page.getByText('Dina Khalil is banned.').waitFor();
  await report.waitFor({ state: 'detached' });
  await dina.page.getByText(signIn.signedOut.banned).waitFor();
});
