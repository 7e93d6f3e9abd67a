import type { Page } from 'playwright-core';
import { inject } from 'vitest';

import { done, newClient } from '../test/people';
import { signIn as signInByRequests } from '../test/signIn';
import { codeFor, newPhone, type PhoneSettings } from './phone';

let lastNumber = 7_400_000_000 + Math.floor(Math.random() * 99_000_000);

/** Nobody else's, as its owner types it: without the country code 44. */
export const newNumber = (): string => String((lastNumber += 1));

/** Several tests may know somebody of this name. */
const usernameOf = (name: string, phone: string) =>
  `${name.split(' ')[0]?.toLowerCase()}.${phone.slice(-6)}`;

/** When the phone last asked its owner to note their recovery code. */
const CODE_REMINDER = 'secure:ovu_backup_code_reminded_at';

/**
 * Without a recent time, that dialog opens over whatever a scenario does after the
 * first backup. Whoever moves in finds nothing of earlier people: only then it holds.
 */
const noteReminder = (page: Page) =>
  page.evaluate((item) => {
    const now = String(Date.now());
    Object.assign(localStorage, { [item]: now, [`${item}_s1`]: now });
  }, CODE_REMINDER);

/** From the next opening on they are reminded once they have a code. */
export const forgetReminder = (page: Page) =>
  page.evaluate((item) => localStorage.removeItem(item), CODE_REMINDER);

/**
 * Opens the application on a new phone for somebody who signed up a moment ago and
 * closed it at once: that needs none of the screens before the chats.
 */
export async function moveIn(
  page: Page,
  name: string,
  address = inject('appUrl'),
): Promise<{ phone: string; username: string }> {
  const phone = `+44${newNumber()}`;
  const username = usernameOf(name, phone);
  const client = newClient();
  await signInByRequests(client, phone);
  await done(
    client.rpc('complete_profile_setup', {
      new_username: username,
      new_display_name: name,
    }),
  );
  const { data } = await client.auth.getSession();

  const server = inject('backendUrl');
  const [project] = new URL(server).hostname.split('.');
  // A page of the same origin that doesn't start the application.
  await page.goto(`${address}/favicon.ico`);
  await page.evaluate((kept) => Object.assign(localStorage, kept), {
    [`secure:sb-${project}-auth-token`]: JSON.stringify(data.session),
    'kv:ovu_server_url': server,
    'kv:ovu_fresh_sign_in': '1',
  });
  await page.goto(address);
  await page.getByRole('tab').first().waitFor();
  await noteReminder(page);
  return { phone, username };
}

/** A phone whose owner sees their chats. */
export async function openPhoneOf(name: string, settings?: PhoneSettings) {
  const phone = await newPhone(settings);
  return { ...phone, ...(await moveIn(phone.page, name, settings?.address)) };
}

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
  const username = usernameOf(name, number);
  await page.getByLabel('Username').fill(username);
  await page.getByText(`@${username} is available`).waitFor();
  await press('Continue');
  await press('Not now');
  await firstSeen.waitFor();
  await noteReminder(page);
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
  const press = (name: string | RegExp) =>
    page.getByRole('button', { name, exact: true }).click();
  await page.getByTestId('own-photo').click();
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    press(/^Choose from (library|gallery)$/),
  ]);
  await chooser.setFiles({
    name: 'photo.png',
    mimeType: 'image/png',
    buffer: await page.screenshot(),
  });
  await press('Done');
}
