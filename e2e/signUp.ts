import type { Page } from 'playwright-core';

import { codeFor } from './phone';

let lastNumber = 7_400_000_000 + Math.floor(Math.random() * 99_000_000);

/** Makes an account as a person does, up to the list of chats. */
export async function signUp(page: Page, name: string): Promise<string> {
  const number = String((lastNumber += 1));
  const press = (label: string) =>
    page.getByRole('button', { name: label, exact: true }).click();

  await page.getByTestId('login-phone').fill(number);
  await press('Continue');
  await page.getByText('Verify your number').waitFor();
  await page.keyboard.type(await codeFor(`44${number}`));
  await page.getByLabel('Your name').fill(name);
  await page.getByText(/is available/).waitFor();
  await press('Continue');
  await press('Not now');
  await page.getByRole('tab', { name: 'Chats' }).waitFor();
  return `+44${number}`;
}
