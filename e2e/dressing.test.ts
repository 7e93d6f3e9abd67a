import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { picture, pressBack, touch } from './phone';
import { openPhoneOf } from './signUp';
import { button } from './talk';

async function slide(target: Locator, by: { x: number; y: number }) {
  const finger = await touch(target);
  await finger.slide(by);
  await finger.lift();
}

test('what lies on a photo goes where a finger takes it, and no further', async () => {
  const { page } = await openPhoneOf('Amal Haddad');
  const photo = {
    name: 'photo.png',
    mimeType: 'image/png',
    buffer: await page.screenshot(),
  };
  await page.getByRole('tab', { name: 'Updates' }).click();
  async function openPhoto(): Promise<void> {
    await page.getByTestId('add-status').click();
    const [chooser] = await Promise.all([
      page.waitForEvent('filechooser'),
      button(page, 'Photo / Video').click(),
    ]);
    await chooser.setFiles(photo);
    await button(page, 'Share status').waitFor();
  }
  const stickers = page.getByRole('group');
  const names = () =>
    stickers.evaluateAll((all) => all.map((one) => one.ariaLabel));
  const middleOf = async (name: string) => {
    const box = await page.getByRole('group', { name }).boundingBox();
    return box && { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  };

  await openPhoto();
  await button(page, 'Add emoji').click();
  for (const emoji of ['😂', '🔥', '🎉']) await button(page, emoji).click();
  const start = await middleOf('🎉');
  await slide(stickers.last(), { x: 600, y: -100 });
  const edge = await middleOf('🎉');
  expect(edge?.x).toBeLessThanOrEqual(360);
  expect(edge?.y).toBeCloseTo((start?.y ?? 0) - 100, 0);
  await picture(page, 'dressing');

  // It lies below the tools now: a finger fetches it from there.
  await slide(button(page, 'Rotate'), { x: -150, y: 150 });
  expect((await middleOf('🎉'))?.x).toBeCloseTo((edge?.x ?? 0) - 150, 0);
  await stickers.nth(1).click();
  await button(page, 'Remove this one').click();
  expect(await names()).toEqual(['😂', '🎉']);

  await button(page, 'Add text').click();
  const words = page.getByPlaceholder('Add text');
  await words.fill('By the sea');
  await pressBack(page);
  await words.waitFor({ state: 'detached' });
  expect(await names()).toEqual(['😂', '🎉']);
  await button(page, 'Add text').click();
  await expect.poll(() => words.inputValue()).toBe('By the sea');
  await page.getByText('Done', { exact: true }).click();
  await expect.poll(names).toEqual(['😂', '🎉', 'By the sea']);

  await button(page, 'Cancel').first().click();
  await button(page, 'Discard').click();
  await button(page, 'Share status').waitFor({ state: 'detached' });
  await openPhoto();
  expect(await names()).toEqual([]);

  await button(page, 'Add emoji').click();
  await button(page, '🔥').click();
  for (const [answer, left] of [
    ['Cancel', ['🔥']],
    ['Remove', []],
  ] as const) {
    await button(page, 'Remove all text and emoji').click();
    const question = page.getByText('Remove all text and emoji?');
    await question.waitFor();
    await button(page, answer).last().click();
    await question.waitFor({ state: 'detached' });
    expect(await names()).toEqual(left);
  }
});
