import type { Page } from 'playwright-core';

import type { PhoneSettings } from './phone';
import { openPhoneOf } from './signUp';
import { button, findByUsername } from './talk';

/** Amal and Omar, each with a phone of their own. Amal has opened their chat. */
export async function twoInChat(
  settings?: PhoneSettings,
): Promise<{ amal: Page; omar: Page }> {
  const [{ page: amal }, { page: omar, username }] = await Promise.all([
    openPhoneOf('Amal Haddad', settings),
    openPhoneOf('Omar Darwish', settings),
  ]);
  await findByUsername(amal, username, 'Omar Darwish');
  return { amal, omar };
}

type Files = Parameters<Page['setInputFiles']>[1];

/** Lets the open chat choose from these; the sheet with them is open then. */
export async function offerFiles(page: Page, files: Files): Promise<void> {
  await button(page, 'Attach a file').click();
  const choosing = page.waitForEvent('filechooser');
  await button(page, 'Choose').click();
  await (await choosing).setFiles(files);
}
