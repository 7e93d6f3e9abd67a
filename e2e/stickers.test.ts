import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { coloursOf, takePictures } from './cameraRoll';
import { openPhone, picture } from './phone';
import { signUp } from './signUp';
import { button, choose, findByUsername, seen } from './talk';

const stickers = (page: Page) =>
  seen(page.getByRole('img', { name: 'Sticker', exact: true }));

const gifs = (page: Page) =>
  seen(page.getByRole('img', { name: 'GIF: Coffee break' }));

/** Width and height of what has come down; 0 until then. */
const pixelsOf = (picture: Locator) =>
  picture
    .locator('img')
    .last()
    .evaluate((image: HTMLImageElement) => [
      image.naturalWidth,
      image.naturalHeight,
    ]);

test('a GIF and a sticker of one’s own arrive, and the sticker goes on', async () => {
  const [amal, omar] = await Promise.all([openPhone(), openPhone()]);
  const [{ username }] = await Promise.all([
    signUp(omar.page, 'Omar Darwish'),
    signUp(amal.page, 'Amal Haddad'),
  ]);
  await findByUsername(amal.page, username, 'Omar Darwish');

  // The first search is answered after the second.
  let answerFirst: () => void = () => undefined;
  const later = new Promise<void>((resolve) => (answerFirst = resolve));
  await amal.page.route(
    '**/functions/v1/gif-search',
    async (route) => {
      await later;
      await route.continue();
    },
    { times: 1 },
  );
  const asked = amal.page.waitForRequest('**/functions/v1/gif-search');
  await button(amal.page, 'Open emoji picker').click();
  await amal.page.getByRole('tab', { name: 'GIFs' }).click();
  await asked;
  await amal.page.getByLabel('Search GIFs').fill('قهوة');
  await button(amal.page, 'Send GIF: Coffee break').waitFor();
  const first = amal.page.waitForResponse('**/functions/v1/gif-search');
  answerFirst();
  await (await first).finished();
  await picture(amal.page, 'gifs');
  await button(amal.page, 'Send GIF: Coffee break').click();
  await expect.poll(() => pixelsOf(gifs(amal.page))).toEqual([320, 240]);
  expect(await button(amal.page, 'Send GIF: Good night').count()).toBe(0);

  await amal.page.getByRole('tab', { name: 'Stickers' }).click();
  const [photo] = await takePictures(amal.page, 'yellow');
  const choosing = amal.page.waitForEvent('filechooser');
  await button(amal.page, 'Create a sticker from a photo').click();
  await (await choosing).setFiles(photo ?? []);
  await button(amal.page, 'Done').click();
  await button(amal.page, 'Send sticker').click();
  await expect.poll(() => coloursOf(stickers(amal.page))).toEqual(['red']);
  await picture(amal.page, 'stickers');

  // What was sent stays when the person takes it off their own.
  await choose(button(amal.page, 'Send sticker'), 'Delete');
  await button(amal.page, 'Send sticker').waitFor({ state: 'detached' });

  await omar.page.getByTestId('chat-row').click();
  await expect.poll(() => pixelsOf(gifs(omar.page))).toEqual([320, 240]);
  await expect.poll(() => coloursOf(stickers(omar.page))).toEqual(['red']);
  expect(await pixelsOf(stickers(omar.page))).toEqual([512, 512]);
  await choose(stickers(omar.page), 'Forward');
  await omar.page.getByText('Forward to').waitFor();
  await seen(omar.page.getByText('Amal Haddad')).last().click();
  for (const { page } of [amal, omar])
    await expect.poll(() => coloursOf(stickers(page))).toEqual(['red', 'red']);
});
