import type { Page } from 'playwright-core';

import { codeFor } from './phone';

let lastNumber = 7_400_000_000 + Math.floor(Math.random() * 99_000_000);

/** Nobody else's, as its owner types it: without the country code 44. */
export const newNumber = (): string => String((lastNumber += 1));

/** Makes an account as a person does, up to the list of chats or what is awaited. */
export async function signUp(
  page: Page,
  name: string,
  firstSeen = page.getByRole('tab', { name: 'Chats' }),
): Promise<{ phone: string; username: string }> {
  const number = newNumber();
  const press = (label: string) =>
    page.getByRole('button', { name: label, exact: true }).click();

  await page.getByTestId('login-phone').fill(number);
  await press('Continue');
  await page.getByText('Verify your number').waitFor();
  await page.keyboard.type(await codeFor(`44${number}`));
  await page.getByLabel('Your name').fill(name);
  // Several tests may know somebody of this name.
  const username = `${name.split(' ')[0]?.toLowerCase()}.${number.slice(-6)}`;
  await page.getByLabel('Username').fill(username);
  await page.getByText(`@${username} is available`).waitFor();
  await press('Continue');
  await press('Not now');
  await firstSeen.waitFor();
  return { phone: `+44${number}`, username };
}

/** Into an account that is there already. The screen may be in any language. */
export async function signIn(page: Page, phone: string): Promise<void> {
  const number = page.getByTestId('login-phone');
  await number.fill(phone);
  await number.press('Enter');
  const code = page.getByTestId('verify-code');
  await code.waitFor();
  await code.fill(await codeFor(phone));
}

/** Where the own photo can be changed: takes a picture of the screen. */
export async function choosePhoto(page: Page): Promise<void> {
  const press = (name: string) =>
    page.getByRole('button', { name, exact: true }).click();
  await page.getByTestId('own-photo').click();
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    press('Choose from library'),
  ]);
  await chooser.setFiles({
    name: 'photo.png',
    mimeType: 'image/png',
    buffer: await page.screenshot(),
  });
  await press('Done');
}
