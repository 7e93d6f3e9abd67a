import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';

import { openPhone, picture } from '../phone';
import { openPhoneOf, signIn } from '../signUp';
import { button, findByUsername, seen, write } from '../talk';

/** As somebody hears it read aloud. */
const number = (page: Page) =>
  page.getByRole('img', { name: /^(\d \d \d \d(, )?){6}$/ });
const read = (page: Page) => number(page).getAttribute('aria-label');
const says = (page: Page, text: string) => seen(page.getByText(text)).waitFor();

test('two people compare their numbers, and a new phone ends what they verified', async () => {
  const [amal, omar] = await Promise.all(
    ['Amal Haddad', 'Omar Darwish'].map(async (name) => ({
      name,
      ...(await openPhoneOf(name)),
    })),
  );
  if (!amal || !omar) throw new Error('Somebody is missing');
  await findByUsername(amal.page, omar.username, omar.name);
  await write(amal.page, 'Shall we compare?');
  await omar.page.getByText('Shall we compare?').click();
  for (const { page } of [amal, omar]) {
    await button(page, 'View profile').click();
    await button(page, 'Verify security code').click();
    await says(page, 'This device is not yet verified.');
  }
  const shared = await read(amal.page);
  expect(await read(omar.page)).toBe(shared);
  for (const { page } of [amal, omar]) {
    await button(page, 'Mark as Verified').click();
    await says(page, 'You have verified this device.');
  }
  await picture(amal.page, 'safety-verified');

  // In Arabic, and on a wide window.
  const { page: tablet } = await openPhone({
    language: 'ar',
    dark: true,
    size: { width: 1280, height: 800 },
  });
  await signIn(tablet, omar.phone);
  await tablet.getByText('Amal Haddad').click();
  await says(amal.page, 'This device is not yet verified.');
  await button(tablet, 'عرض الملف الشخصي').click();
  await button(tablet, 'التحقق من رمز الأمان').click();
  await says(tablet, 'لم تتحقق من هذا الجهاز بعد.');
  await picture(tablet, 'safety-arabic');
  const renewed = await read(tablet);
  expect(renewed).not.toBe(shared);
  expect(await read(amal.page)).toBe(renewed);

  await button(amal.page, 'Go back').click();
  await button(amal.page, 'Block Omar Darwish').click();
  await button(amal.page, 'Block').click();
  await button(amal.page, 'Unblock Omar Darwish').waitFor();
  await amal.page.goto(inject('appUrl'));
  await amal.page.getByRole('tab', { name: 'Settings' }).click();
  await button(amal.page, 'Blocked Users').click();
  await button(amal.page, 'Unblock Omar Darwish').click();
  await picture(amal.page, 'safety-unblock');
  await button(amal.page, 'Unblock').click();
  await says(amal.page, 'No blocked users');
});
