import type { Page } from 'playwright-core';

import { seen } from '../talk';

/** With a finger. */
export async function typePin(page: Page, pin: string): Promise<void> {
  for (const digit of pin) await page.getByTestId(`pin-key-${digit}`).tap();
}

/** Switches the lock on in the settings. */
export async function lockWith(page: Page, pin: string): Promise<void> {
  await page.goto(new URL('/settings/security', page.url()).href);
  await seen(page.getByTestId('security-lock')).click();
  await page.getByText('Create a 4-digit PIN').waitFor();
  await typePin(page, pin);
  await page.getByText('Type the PIN again').waitFor();
  await typePin(page, pin);
  await page.getByText('App Lock is on.').waitFor();
}
