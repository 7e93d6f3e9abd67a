import type { Page } from 'playwright-core';
import { inject, test } from 'vitest';

import { linkBrowser } from '../../test/linkBrowser';
import { newClient, signUp } from '../../test/people';
import { clientOf } from '../clientOf';
import { codeFor, openPhone, picture } from '../phone';
import { newNumber, signIn } from '../signUp';
import { button, seen } from '../talk';

type OlderAccount = { username: string; password: string; recoveryKey: string };

/** What the keyboard leaves of a small phone. */
const ABOVE_KEYBOARD = { width: 360, height: 380 };

/** As somebody does who lets Enter move on and send. */
async function typeInto(page: Page, first: string, texts: string[]) {
  await page.getByTestId(first).click();
  for (const text of texts) {
    await page.keyboard.press('ControlOrMeta+A');
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
  }
}

const says = (page: Page, text: string) =>
  seen(page.getByText(text, { exact: true })).waitFor();

test('the owner of an older account gets in without the password, and later without any', async () => {
  const address = `${inject('backendUrl')}/local/older-account`;
  const answer = await fetch(address);
  const { username, password, recoveryKey } =
    (await answer.json()) as OlderAccount;
  const changed = 'a changed password';
  const renewed = 'a renewed password';

  const { page } = await openPhone({ size: ABOVE_KEYBOARD });
  await button(page, 'Older account? Sign in with username').click();
  await typeInto(page, 'login-username', [username, 'a wrong password']);
  await says(page, 'Incorrect username or password.');
  await picture(page, 'password-wrong');
  await typeInto(page, 'login-password', [password]);
  await button(page, 'Not now').click();

  await page.getByRole('tab', { name: 'Settings' }).click();
  await button(page, 'Account').click();
  await typeInto(page, 'password-current', ['wrong', changed, renewed]);
  await says(page, 'New passwords do not match.');
  await typeInto(page, 'password-repeated', [changed]);
  await says(page, 'Current password is incorrect.');
  await typeInto(page, 'password-current', [password, changed, changed]);
  await says(page, 'Password changed successfully.');

  const wide = { width: 1280, height: 800 };
  const other = await openPhone({ language: 'ar', size: wide });
  const toSignIn = (from: Page) =>
    button(from, 'لديك حساب قديم؟ سجّل الدخول باسم المستخدم').click();
  await toSignIn(other.page);
  await button(other.page, 'نسيت كلمة المرور؟').click();
  const wrongKey = recoveryKey.replace(/.$/, (end) =>
    end === '0' ? '1' : '0',
  );
  const texts = [username, wrongKey, renewed, changed];
  await typeInto(other.page, 'recover-username', texts);
  await says(other.page, 'كلمتا المرور غير متطابقتين.');
  await typeInto(other.page, 'recover-confirm', [renewed]);
  await says(other.page, 'اسم المستخدم أو مفتاح الاسترداد غير صحيح.');
  await picture(other.page, 'password-wrong-key');
  const rightKey = ` ${recoveryKey.toLowerCase()} `;
  await typeInto(other.page, 'recover-key', [rightKey, renewed, renewed]);
  await says(
    other.page,
    'تمت إعادة تعيين كلمة المرور. سجّل الدخول بكلمة المرور الجديدة.',
  );

  await toSignIn(other.page);
  await typeInto(other.page, 'login-username', [username, renewed]);
  // Whoever knew the old password is out.
  await says(page, 'Signed out');

  const { phone: taken } = await signUp('neighbour');
  await typeInto(other.page, 'link-phone', [`+${taken}`]);
  await says(other.page, 'هذا الرقم مرتبط بحساب آخر.');
  const number = newNumber();
  const computer = newClient();
  await linkBrowser(computer, (await clientOf(other.page)).client);
  await typeInto(other.page, 'link-phone', [`+44${number}`]);
  await says(
    other.page,
    'أزل أجهزة الكمبيوتر المرتبطة أولًا، أو سجّل الدخول من جديد.',
  );
  await picture(other.page, 'password-computers-first');
  await computer.auth.signOut({ scope: 'local' });
  await typeInto(other.page, 'link-phone', [`+44${number}`]);
  await other.page.getByTestId('verify-code').waitFor();
  await other.page.keyboard.type(await codeFor(`44${number}`));
  await other.page.getByRole('tab', { name: 'الإعدادات' }).waitFor();
  await picture(other.page, 'password-phone-added');

  await button(page, 'OK').click();
  // While it goes away, it keeps the keys.
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await signIn(page, `+44${number}`);
  await page.getByRole('tab', { name: 'Chats' }).waitFor();
  await page.getByRole('tab', { name: 'Settings' }).click();
  await button(page, 'Account').click();
  await seen(page.getByText(`@${username}`)).waitFor();

  const endAccount = async (typed: string) => {
    await page.getByTestId('account-delete-password').fill(typed);
    await page.getByTestId('account-delete').click();
    const question = page.getByRole('dialog');
    await question.getByRole('button', { name: 'Delete Account' }).click();
  };
  await endAccount(password);
  await says(page, 'Password is incorrect.');
  await endAccount(renewed);
  await page.getByTestId('login-phone').waitFor();
});
