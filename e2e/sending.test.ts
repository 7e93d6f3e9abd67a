import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { COLOURS, coloursOf, takePictures } from './cameraRoll';
import { picture } from './phone';
import { button, seen } from './talk';
import { offerFiles, twoInChat } from './twoInChat';

const cells = (page: Page) =>
  seen(page.getByRole('button', { name: /^(Photo|Video)$/ }));

/** The newest stands first in the page. */
const sent = async (page: Page) =>
  (
    await coloursOf(
      seen(page.getByRole('button', { name: /^Open (image|video)$/ })),
    )
  ).toReversed();

/** The list of chats quotes it, too. */
const caption = (page: Page) => seen(page.getByText('At the harbour')).first();

test('photos and a video go out together, whatever ends the page', async () => {
  const { amal, omar } = await twoInChat();

  const files = await takePictures(amal, 'yellow');
  await offerFiles(amal, files);
  await button(amal, 'Gallery').click();
  await button(amal, 'Select several').click();

  const wanted = ['blue', 'yellow', 'red', 'lime'];
  await expect
    .poll(async () => (await coloursOf(cells(amal))).toSorted())
    .toEqual(COLOURS.toSorted());
  const offered = await coloursOf(cells(amal));
  for (const colour of wanted)
    await cells(amal).nth(offered.indexOf(colour)).click();
  await picture(amal, 'sending-gallery');
  await button(amal, 'Next, 4 chosen').click();
  await amal.getByLabel('Add a caption').fill('At the harbour');
  await picture(amal, 'sending-preview');
  // They stand in the chat before anything of them has gone out.
  let letGo: () => void = () => undefined;
  const later = new Promise<void>((resolve) => (letGo = resolve));
  await amal.route('**/storage/v1/**', async (route) => {
    await later;
    await route.continue();
  });
  await button(amal, 'Send 4 items').click();
  await caption(amal).waitFor();
  await expect.poll(() => sent(amal)).toEqual(wanted);
  letGo();

  await omar.getByTestId('chat-row').click();
  await expect.poll(() => sent(omar)).toEqual(wanted);
  await caption(omar).waitFor();

  // The page ends while the next ones are still being kept.
  await button(amal, 'Attach a file').click();
  await cells(amal).nth(offered.indexOf('red')).click();
  await button(amal, 'Send photo to Omar Darwish').click();
  await expect.poll(async () => (await sent(amal)).length).toBe(5);
  const address = amal.url();
  await amal.close();
  const again = await amal.context().newPage();
  await again.goto(address);
  await expect
    .poll(async () => (await sent(again)).slice(0, 4))
    .toEqual(wanted);
  const all = await sent(again);
  await expect.poll(() => sent(omar)).toEqual(all);
});
