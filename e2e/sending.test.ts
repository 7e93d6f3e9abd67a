import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { COLOURS, coloursOf, takePictures } from './cameraRoll';
import { openPhone, picture } from './phone';
import { signUp } from './signUp';
import { button, findByUsername, seen } from './talk';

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
  const [amal, omar] = await Promise.all([openPhone(), openPhone()]);
  const [{ username }] = await Promise.all([
    signUp(omar.page, 'Omar Darwish'),
    signUp(amal.page, 'Amal Haddad'),
  ]);
  await findByUsername(amal.page, username, 'Omar Darwish');

  const files = await takePictures(amal.page, 'yellow');
  await button(amal.page, 'Attach a file').click();
  const choosing = amal.page.waitForEvent('filechooser');
  await button(amal.page, 'Choose').click();
  await (await choosing).setFiles(files);
  await button(amal.page, 'Gallery').click();
  await button(amal.page, 'Select several').click();

  const wanted = ['blue', 'yellow', 'red', 'lime'];
  await expect
    .poll(async () => (await coloursOf(cells(amal.page))).toSorted())
    .toEqual(COLOURS.toSorted());
  const offered = await coloursOf(cells(amal.page));
  for (const colour of wanted)
    await cells(amal.page).nth(offered.indexOf(colour)).click();
  await picture(amal.page, 'sending-gallery');
  await button(amal.page, 'Next, 4 chosen').click();
  await amal.page.getByLabel('Add a caption').fill('At the harbour');
  await picture(amal.page, 'sending-preview');
  await button(amal.page, 'Send 4 items').click();
  await caption(amal.page).waitFor({ timeout: 2_000 });
  await expect.poll(() => sent(amal.page)).toEqual(wanted);

  await omar.page.getByTestId('chat-row').click();
  await expect.poll(() => sent(omar.page), { timeout: 40_000 }).toEqual(wanted);
  await caption(omar.page).waitFor();

  // The page ends while the next ones are still being kept.
  await button(amal.page, 'Attach a file').click();
  await cells(amal.page).nth(offered.indexOf('red')).click();
  await button(amal.page, 'Send photo to Omar Darwish').click();
  await expect.poll(async () => (await sent(amal.page)).length).toBe(5);
  const address = amal.page.url();
  await amal.page.close();
  const again = await amal.context.newPage();
  await again.goto(address);
  await expect
    .poll(async () => (await sent(again)).slice(0, 4))
    .toEqual(wanted);
  const all = await sent(again);
  await expect.poll(() => sent(omar.page), { timeout: 40_000 }).toEqual(all);
});
