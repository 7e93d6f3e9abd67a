import type { Locator, Page } from 'playwright-core';

import { hold, seen } from './phone';

export { seen };

export const button = (page: Page, name: string) =>
  seen(page.getByRole('button', { name, exact: true }));

/**
 * Does something that the phone tells of for a few seconds only. The page watches
 * for it by itself, since a busy machine may ask too late.
 */
export async function readsAfter(
  page: Page,
  text: string,
  deed: () => Promise<unknown>,
): Promise<void> {
  const isRead = page.waitForFunction(
    (awaited) => document.body?.textContent?.includes(awaited),
    text,
  );
  await Promise.all([isRead, deed()]);
}

/** Opens the chat with somebody, from the list of all. */
export async function findByUsername(
  page: Page,
  username: string,
  name: string,
) {
  await button(page, 'New chat').click();
  await button(page, 'Find by username').click();
  await page.getByTestId('people-search-input').fill(`@${username}`);
  await button(page, `Message ${name}`).click();
}

/** Where an open chat is written in. */
export const field = (page: Page) => page.getByLabel('Write a message...');

export async function write(page: Page, text: string): Promise<void> {
  await field(page).fill(text);
  await button(page, 'Send message').click();
}

/** Holds a message or a chat until its menu opens, and chooses from that. */
export async function choose(target: Locator, action: string): Promise<void> {
  const choice = button(target.page(), action);
  await hold(target, choice);
  await choice.click();
}

export const hasFocus = (target: Locator): Promise<boolean> =>
  target.evaluate((element) => element === document.activeElement);

/** It has what was copied a moment after the press. */
export const clipboardOf = (page: Page): Promise<string> =>
  page.evaluate(() => navigator.clipboard.readText());
