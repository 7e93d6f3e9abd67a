import type { Page } from 'playwright-core';
import { test } from 'vitest';

import { openPhone, picture } from '../phone';
import { openPhoneOf, signIn } from '../signUp';
import { button, findByUsername, seen, write } from '../talk';

/** Somebody was signed out, reads why, and closes the dialog. */
async function isToldWhy(page: Page, why: string, close = 'OK') {
  const dialog = page.getByRole('dialog');
  await dialog.getByText(why).waitFor();
  await picture(page, why.slice(0, 20));
  await dialog.getByRole('button', { name: close }).click();
  // It holds the keyboard until then.
  await dialog.waitFor({ state: 'detached' });
}

test('a phone that lost its account says why, and keeps unsent words for the next sign-in', async () => {
  const [
    { page: omar, username },
    { page: old, context, phone },
    { page: next },
  ] = await Promise.all([
    openPhoneOf('Omar Darwish'),
    openPhoneOf('Amal Haddad'),
    openPhone({ language: 'ar', size: { width: 1100, height: 800 } }),
  ]);
  await findByUsername(old, username, 'Omar Darwish');
  await write(old, 'Before');
  await seen(omar.getByText('Amal Haddad')).first().click();
  await seen(omar.getByText('Before')).last().waitFor();
  await context.setOffline(true);
  await write(old, 'Written without a network');

  await signIn(next, phone);
  await seen(next.getByText('Omar Darwish')).first().click();
  await next.getByLabel('اكتب رسالة…').fill('From the new phone');
  await button(next, 'إرسال الرسالة').click();
  await seen(omar.getByText('From the new phone')).last().waitFor();

  await context.setOffline(false);
  await isToldWhy(old, 'Your account was signed in on another phone.');
  await signIn(old, phone);
  await seen(omar.getByText('Written without a network')).last().waitFor();
  await isToldWhy(next, 'تم تسجيل الدخول إلى حسابك على هاتف آخر.', 'حسنًا');

  await old.getByRole('tab', { name: 'Settings' }).click();
  await button(old, 'Devices').click();
  await old.getByRole('button', { name: /^Sign out / }).click();
  await button(old, 'Sign Out').click();
  await isToldWhy(old, 'This phone was removed from your account');
  await old.getByTestId('login-phone').waitFor();
});
