import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { coloursOf, takePictures } from './cameraRoll';
import { picture } from './phone';
import { button, choose, seen } from './talk';
import { twoInChat } from './twoInChat';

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
  const { amal, omar } = await twoInChat();

  // The first search is answered after the second.
  let answerFirst: () => void = () => undefined;
  const later = new Promise<void>((resolve) => (answerFirst = resolve));
  await amal.route(
    '**/functions/v1/gif-search',
    async (route) => {
      await later;
      await route.continue();
    },
    { times: 1 },
  );
  const asked = amal.waitForRequest('**/functions/v1/gif-search');
  await button(amal, 'Open emoji picker').click();
  await amal.getByRole('tab', { name: 'GIFs' }).click();
  await asked;
  await amal.getByLabel('Search GIFs').fill('قهوة');
  await button(amal, 'Send GIF: Coffee break').waitFor();
  const first = amal.waitForResponse('**/functions/v1/gif-search');
  answerFirst();
  await (await first).finished();
  await picture(amal, 'gifs');
  await button(amal, 'Send GIF: Coffee break').click();
  await expect.poll(() => pixelsOf(gifs(amal))).toEqual([320, 240]);
  expect(await button(amal, 'Send GIF: Good night').count()).toBe(0);

  await amal.getByRole('tab', { name: 'Stickers' }).click();
  const [photo] = await takePictures(amal, 'yellow');
  const choosing = amal.waitForEvent('filechooser');
  await button(amal, 'Create a sticker from a photo').click();
  await (await choosing).setFiles(photo ?? []);
  await button(amal, 'Done').click();
  await button(amal, 'Send sticker').click();
  await expect.poll(() => coloursOf(stickers(amal))).toEqual(['red']);
  await picture(amal, 'stickers');

  // What was sent stays when the person takes it off their own.
  await choose(button(amal, 'Send sticker'), 'Delete');
  await button(amal, 'Send sticker').waitFor({ state: 'detached' });

  await omar.getByTestId('chat-row').click();
  await expect.poll(() => pixelsOf(gifs(omar))).toEqual([320, 240]);
  await expect.poll(() => coloursOf(stickers(omar))).toEqual(['red']);
  expect(await pixelsOf(stickers(omar))).toEqual([512, 512]);
  await choose(stickers(omar), 'Forward');
  await omar.getByText('Forward to').waitFor();
  await button(omar, 'Amal Haddad, Chat').click();
  for (const page of [amal, omar])
    await expect.poll(() => coloursOf(stickers(page))).toEqual(['red', 'red']);
});
