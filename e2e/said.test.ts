import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { pressBack } from './phone';
import { button, hasFocus, write } from './talk';
import { twoInChat } from './twoInChat';

/** Notes from now on what changes in the regions that were there before. */
const listen = (page: Page) =>
  page.evaluate(() => {
    const said: string[] = [];
    const regions = new Set(document.querySelectorAll('[aria-live]'));
    new MutationObserver((changes) => {
      for (const { target } of changes)
        for (const region of regions)
          if (region.contains(target) && region.ariaLive !== 'off')
            said.push(region.textContent);
    }).observe(document.body, {
      subtree: true,
      childList: true,
      characterData: true,
    });
    Object.assign(window, { said });
  });
const said = (page: Page) =>
  page.evaluate(() => (window as unknown as { said: string[] }).said);

/** What the focus is on. */
const focused = (page: Page) =>
  page.evaluate(() => document.activeElement?.textContent);

test('whoever listens and has only keys mutes a chat from the list', async () => {
  const { amal, omar } = await twoInChat();
  await write(amal, 'The ferry leaves at nine');
  const row = omar.getByTestId('chat-row');
  await row.waitFor();
  await listen(omar);

  await row.focus();
  await omar.keyboard.press('Shift+F10');
  const menu = omar.getByRole('dialog', { name: 'Amal Haddad' });
  await menu.waitFor();
  // First all that stands there, then one choice after the other.
  expect(await focused(omar)).toMatch(/^Amal Haddad.*Delete chat/);
  for (const choice of ['Pin chat', 'Archive chat', 'Mute notifications']) {
    await omar.keyboard.press('Tab');
    expect(await focused(omar)).toContain(choice);
  }
  await omar.keyboard.press('Enter');
  await expect
    .poll(() => said(omar))
    .toContainEqual(expect.stringContaining('Notifications muted.'));
});

test('a closed window leaves the focus on what led there, also by way of a second', async () => {
  const { amal, omar } = await twoInChat();
  await write(amal, 'The ferry leaves at nine');
  const row = omar.getByTestId('chat-row');
  const menu = omar.getByRole('dialog', { name: 'Amal Haddad', exact: true });
  await row.focus();
  await omar.keyboard.press('Shift+F10');
  await button(omar, 'Delete chat').focus();
  await omar.keyboard.press('Enter');
  const question = omar.getByRole('dialog', { name: 'Delete "Amal Haddad"?' });
  await question.waitFor();
  await menu.waitFor({ state: 'detached' });
  await omar.keyboard.press('Escape');
  await expect
    .poll(() => row.evaluate((shown) => shown === document.activeElement))
    .toBe(true);

  // Close to its upper edge is beside it, too.
  await omar.keyboard.press('Shift+F10');
  const title = menu.getByRole('heading');
  let top = 0;
  await expect
    .poll(async () => {
      const before = top;
      top = (await title.boundingBox())?.y ?? 0;
      return top > 0 && top === before;
    })
    .toBe(true);
  await omar.mouse.click(180, top - 45);
  await menu.waitFor({ state: 'detached' });
});

test('a question that follows another is said, and leads back to where both began', async () => {
  const { amal } = await twoInChat();
  const options = button(amal, 'Chat options');
  await options.focus();
  await amal.keyboard.press('Enter');
  for (const choice of ['Report', 'Spam or scam']) {
    await button(amal, choice).focus();
    await amal.keyboard.press('Enter');
  }
  const second = amal.getByRole('dialog', { name: 'Report Omar Darwish?' });
  await second.waitFor();
  await expect
    .poll(() => focused(amal))
    .toMatch(/^Report Omar Darwish\?.*Cancel/);
  await amal.keyboard.press('Escape');
  await second.waitFor({ state: 'detached' });
  await expect.poll(() => hasFocus(options)).toBe(true);
});

test('whoever has only keys comes to the emoji', async () => {
  const { amal } = await twoInChat();
  await button(amal, 'Open emoji picker').focus();
  await amal.keyboard.press('Enter');
  const grin = button(amal, 'Insert 😀').first();
  await grin.waitFor();
  const isReached = () =>
    grin.evaluate((shown) => shown === document.activeElement);
  for (let steps = 0; steps < 40 && !(await isReached()); steps += 1)
    await amal.keyboard.press('Tab', { delay: 100 });
  await amal.keyboard.press('Enter');
  await expect
    .poll(() => amal.getByLabel('Write a message...').inputValue())
    .toBe('😀');
});

test('the page is called as its screen, and Back leads to what led away', async () => {
  const { amal, omar } = await twoInChat();
  await write(amal, 'The ferry leaves at nine');
  const row = omar.getByTestId('chat-row');
  await row.focus();
  await omar.keyboard.press('Enter');
  const profile = button(omar, 'View profile');
  await profile.click();
  // Whoever looks at the browser's history learns no names.
  for (const [title, ledAway] of [
    ['Contact', profile],
    ['Chat', row],
  ] as const) {
    await expect.poll(() => omar.title()).toBe(`${title} – Wendral`);
    await pressBack(omar);
    await expect.poll(() => hasFocus(ledAway)).toBe(true);
  }
});
