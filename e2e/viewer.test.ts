import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';

import type { Database } from 'libsql';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { pngOf } from '../test/pictureHeaders';
import { coloursOf, takePictures } from './cameraRoll';
import { picture, pressBack } from './phone';
import { editDatabase } from './phoneDatabase';
import { button, readsAfter, seen, write } from './talk';
import { offerFiles, twoInChat } from './twoInChat';

/** More than a chat reads when it opens. */
const TEXTS = 45;

/** Stands in the chat behind its only message. */
function addTalk(database: Database): void {
  const photo = database.prepare('SELECT * FROM messages').get() as {
    conversation_id: string;
    created_at: string;
  };
  const add = database.prepare(
    `INSERT INTO messages (id, client_message_id, conversation_id, sender_id,
       content, created_at, sync_status)
     SELECT ?1, 'c-' || ?1, ?2, user_id, ?3, ?4, 'read' FROM local_account_owner`,
  );
  for (let text = 1; text <= TEXTS; text += 1) {
    const at = new Date(Date.parse(photo.created_at) + text).toISOString();
    add.run(randomUUID(), photo.conversation_id, `Text ${text}`, at);
  }
}

const cells = (page: Page) =>
  seen(page.getByRole('button', { name: /^(Photo|Video)$/ }));

/** From the sheet that is open. */
async function send(page: Page, colours: string[]): Promise<void> {
  if (colours.length > 1) {
    await button(page, 'Gallery').click();
    await button(page, 'Select several').click();
  }
  // They are drawn one by one.
  await expect
    .poll(() => coloursOf(cells(page)))
    .toEqual(expect.arrayContaining(colours));
  const offered = await coloursOf(cells(page));
  for (const colour of colours)
    await cells(page).nth(offered.indexOf(colour)).click();
  if (colours.length > 1)
    await button(page, `Next, ${colours.length} chosen`).click();
  await seen(
    page.getByRole('button', { name: /^Send (\d items|photo to )/ }),
  ).click();
}

/** What the viewer shows, and nothing of the pages beside it. */
const photo = (page: Page) => page.getByRole('img', { name: 'Photo' });
const colour = async (page: Page) => (await coloursOf(photo(page))).join();

async function drag(page: Page, fromX: number, toX: number): Promise<void> {
  await page.mouse.move(fromX, 300);
  await page.mouse.down();
  await page.mouse.move(toX, 300, { steps: 5 });
  await page.mouse.up();
}

test('photos are looked through, enlarged, answered, passed on and kept', async () => {
  const { amal, omar } = await twoInChat();
  const files = await takePictures(amal, 'yellow');
  await offerFiles(amal, files);
  await send(amal, ['red']);
  await omar.getByTestId('chat-row').getByText('Photo').waitFor();
  await editDatabase(omar, addTalk);
  await button(amal, 'Attach a file').click();
  await send(amal, ['blue', 'yellow', 'lime']);

  await omar.getByTestId('chat-row').click();
  // The newest stands first in the page.
  const newest = seen(omar.getByRole('button', { name: 'Open image' })).first();
  await expect.poll(async () => (await coloursOf(newest))[0]).toBe('lime');
  await newest.click();
  await omar.getByText('4 / 4').waitFor();
  expect(await colour(omar)).toBe('lime');

  const whole = await photo(omar).boundingBox();
  await omar.mouse.dblclick(180, 320);
  const widthNow = async () => (await photo(omar).boundingBox())?.width;
  await expect.poll(widthNow).toBeCloseTo(2.5 * (whole?.width ?? 0));
  await drag(omar, 60, 300);
  await omar.mouse.dblclick(180, 320);
  await expect.poll(widthNow).toBeCloseTo(whole?.width ?? 0);

  await drag(omar, 60, 300);
  await omar.getByText('3 / 4').waitFor();
  // It plays by itself, to its end.
  await expect
    .poll(() =>
      omar.locator('video').evaluate((film: HTMLVideoElement) => film.ended),
    )
    .toBe(true);
  await button(omar, 'Play').first().waitFor();
  await picture(omar, 'viewer-video');
  await omar.keyboard.press('ArrowLeft');
  await expect.poll(() => colour(omar)).toBe('blue');
  const saving = omar.waitForEvent('download');
  await omar.getByTestId('media-viewer-share-or-save').click();
  const saved = readFileSync(await (await saving).path());
  expect(saved.subarray(0, 3).toString('hex')).toBe('ffd8ff');

  await omar.keyboard.press('ArrowLeft');
  await expect.poll(() => colour(omar)).toBe('red');
  await button(omar, 'Reply to this photo').click();
  await omar.getByText('Replying to Amal Haddad').waitFor();
  await write(omar, 'The first is the best');
  await amal.getByText('The first is the best').first().waitFor();

  await newest.click();
  await button(omar, 'Forward this photo').click();
  await omar.getByText('Forward to').waitFor();
  await readsAfter(omar, 'Message forwarded.', () =>
    button(omar, 'Amal Haddad, Chat').click(),
  );
  const received = seen(amal.getByRole('button', { name: 'Open image' }));
  await expect.poll(() => coloursOf(received.first())).toEqual(['lime']);

  // A scan that is too much for a page may suit another application.
  await button(amal, 'Attach a file').click();
  const choosing = amal.waitForEvent('filechooser');
  await button(amal, 'Document').click();
  const scan = { mimeType: 'image/png', buffer: pngOf(12_000, 10_000) };
  // A page whose file didn't come tries again by itself.
  await omar.route('**/object/sign/**', (route) => route.abort());
  await (await choosing).setFiles({ name: 'scan.png', ...scan });
  const failure = omar.waitForEvent('requestfailed');
  await seen(omar.getByRole('button', { name: /scan\.png$/ })).click();
  await failure;
  await omar.unroute('**/object/sign/**');
  const opening = omar.waitForEvent('download');
  await button(omar, 'Open with another app').click();
  expect((await opening).suggestedFilename()).toBe('scan.png');
  await pressBack(omar);
  await button(omar, 'View profile').waitFor();
  await pressBack(omar);
  await omar.getByTestId('chat-row').click();

  // Nor is it drawn small, where it was sent or where it came.
  for (const page of [omar, amal]) {
    await button(page, 'View profile').click();
    const tile = seen(page.getByRole('button', { name: 'Open shared photo' }));
    await picture(page, 'viewer-shared');
    await expect.poll(() => tile.first().innerText()).not.toBe('');
    expect(await tile.first().locator('img').count()).toBe(0);
  }
});
