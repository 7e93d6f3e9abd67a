import type { Locator, Page } from 'playwright-core';

import { ar } from '../../src/i18n/ar';
import { en } from '../../src/i18n/en';
import { button, readsAfter, seen } from '../talk';

/** What screens say, in either language. */
export const WORDS = { en, ar };
export type Words = (typeof WORDS)['en' | 'ar'];

export const tab = (page: Page, name: string) =>
  page.getByRole('tab', { name });

export const said = (page: Page, text: string): Locator =>
  seen(page.getByRole('article').filter({ hasText: text }));

export const toChats = (page: Page) => page.goto(new URL('/', page.url()).href);
export const openChat = (page: Page) => page.getByTestId('chat-row').click();

export async function openBackups(
  page: Page,
  { tabs, settings }: Words = en,
): Promise<void> {
  await tab(page, tabs.settings).click();
  await button(page, settings.backup).click();
}

export const backUp = (page: Page, { backup }: Words = en) =>
  readsAfter(page, backup.backedUp, () => page.getByTestId('back-up').click());
