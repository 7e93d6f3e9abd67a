import { expect, inject, test } from 'vitest';

import { openPhone, picture } from './phone';
import { signUp } from './signUp';

test('one window at a time, in the language of the device', async () => {
  const { page, context } = await openPhone({ language: 'ar', dark: true });
  await page.getByText('أدخل رقم هاتفك').waitFor();
  expect(await page.getAttribute('html', 'dir')).toBe('rtl');

  const second = await context.newPage();
  await second.goto(inject('appUrl'));
  await second.getByText('أغلقه هناك للمتابعة هنا').waitFor();
  await picture(second, 'start-second-window');
  await page.close();
  await second.getByText('أدخل رقم هاتفك').waitFor();
  await context.close();
});

test('a screen that fails says so, tells the makers and comes back', async () => {
  const { page, context } = await openPhone();
  await signUp(page, 'Amal Haddad');
  await page.getByRole('tab', { name: 'Settings' }).click();

  // Breaks the list of accent colours, and nothing else.
  await page.evaluate(() => {
    const { map } = Array.prototype;
    const replace = (value: unknown) =>
      Reflect.set(Array.prototype, 'map', value);
    replace(function (this: { key?: string }[], ...callback: [never]) {
      if (this[0]?.key === 'ovu') throw new Error('colours are gone');
      return map.apply(this, callback);
    });
    document.addEventListener('mend', () => replace(map));
  });
  const report = page.waitForResponse(/client_errors/);
  await page.getByText('Appearance').click();
  await page.getByText('Something went wrong').waitFor();
  await picture(page, 'start-crash');
  expect((await report).status()).toBe(201);
  expect((await report).request().postDataJSON()).toMatchObject({
    message: '[screen] colours are gone',
    screen: '(app)/settings/appearance',
    fatal: true,
  });

  const retry = page.getByRole('button', { name: 'Try again' });
  await retry.click();
  await page.evaluate(() => document.dispatchEvent(new Event('mend')));
  await retry.click();
  await page.getByText('Wendral Indigo').waitFor();

  // Also by somebody impatient.
  for (let wait = 0; wait < 800; wait += 50) {
    await page.goto(page.url(), { waitUntil: 'commit' });
    await page.waitForTimeout(wait);
  }
  await page.getByText('Wendral Indigo').waitFor();
  await context.close();
});

test('two accounts on one phone, each as it was left', async () => {
  const { page, context } = await openPhone();
  const openAccounts = async () => {
    await page.getByRole('tab', { name: 'Settings' }).click();
    await page.getByRole('button', { name: 'Accounts' }).click();
  };
  await signUp(page, 'Amal Haddad');
  await openAccounts();
  await page.getByTestId('accounts-add').click();
  await page.getByText('Back to Amal Haddad').waitFor();
  await signUp(page, 'Omar Saleh');

  await openAccounts();
  await picture(page, 'start-accounts');
  await page.getByText('Amal Haddad').click();
  await page.getByRole('tab', { name: 'Chats' }).waitFor();
  await page.getByRole('tab', { name: 'Settings' }).click();
  await page.getByText('Amal Haddad').waitFor();
  expect(await page.getByText('Omar Saleh').count()).toBe(0);
  await context.close();
});
