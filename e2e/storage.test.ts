import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { coloursOf, takePictures } from './cameraRoll';
import { mediaFolder } from './mediaFolder';
import { picture } from './phone';
import { button, readsAfter, seen, write } from './talk';
import { offerFiles, twoInChat } from './twoInChat';

const tiles = (page: Page) =>
  seen(page.getByRole('button', { name: /^Open (image|video)$/ }));
/** Whole files; what is still coming has another ending. */
const countFiles = async (page: Page) =>
  (await mediaFolder(page)).evaluate(async (folder) => {
    let count = 0;
    for await (const name of folder.keys())
      if (/\.(jpg|webm|mp4)$/.test(name)) count += 1;
    return count;
  });
const openChat = (page: Page) => page.getByTestId('chat-row').click();

test('a video waits for a tap, and a cleared phone loses nothing', async () => {
  const { amal, omar } = await twoInChat();
  const chats = new URL('/', omar.url()).href;
  const openStorage = async () => {
    await omar.getByRole('tab', { name: 'Settings' }).click();
    await button(omar, 'Storage and Data').click();
  };
  await openStorage();
  await omar.getByTestId('auto-download-videos').click();
  await button(omar, 'Never').click();
  await picture(omar, 'storage');
  await omar.goto(chats);

  await write(amal, 'From the harbour');
  await offerFiles(amal, await takePictures(amal, 'yellow'));
  await button(amal, 'Gallery').click();
  await button(amal, 'Select several').click();
  for (const kind of ['Photo', 'Video'])
    await button(amal, kind).first().click();
  await button(amal, 'Next, 2 chosen').click();
  await button(amal, 'Send 2 items').click();

  await openChat(omar);
  const video = button(omar, 'Open video');
  const size = video.getByText(/[KM]?B$/);
  await size.waitFor();
  await expect.poll(() => coloursOf(tiles(omar))).not.toContain('none');
  const shown = await coloursOf(tiles(omar));
  await picture(omar, 'storage-waits');
  await video.click();
  await expect.poll(() => countFiles(omar)).toBe(2);

  // Not by its address: the page would end before the phone has noted the file.
  await button(omar, 'Go back').click();
  await openStorage();
  await button(omar, 'Clear Local Cache').click();
  await readsAfter(omar, 'Local cache cleared.', () =>
    button(omar, 'Clear Cache').click(),
  );
  await omar.goto(chats);
  await openChat(omar);
  await omar.getByText('From the harbour').waitFor();
  await expect.poll(() => coloursOf(tiles(omar))).toEqual(shown);
  await expect.poll(() => size.count()).toBe(0);
});
