/*
 * Measures how long a tap takes until a photo is seen in the viewer, against the same on a bare
 * page. The setup opens a phone in use and puts photos into one of its chats; the test then
 * alternates between the two pages, slows the phone for the taps alone, and gathers the times of
 * both. The middle values are compared with each other and with a fixed limit.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';

import { editDatabase } from '../../../../e2e/phoneDatabase';
import {
  openPhoneInUse,
  pause,
  type PhoneInUse,
} from '../../../../e2e/phoneInUse';
import { sendPhotos, takePhotos } from '../../../../e2e/photos';
import { watchPictures } from '../../../../e2e/watchPictures';
import { middleOf, within } from '../../../../test/measure';

const PHOTOS = 40;
const TURNS = 4;
const OPENINGS = 5;

const watch = watchPictures({
  // The second is seen until the viewer's screen is there.
  selector: '[role=img] img, body > img',
  count: 1,
  minWidth: 321,
});

let phone: PhoneInUse;
let page: Page;

beforeAll(async () => {
  phone = await openPhoneInUse({ watch, withFriend: 100 });
  page = phone.page;
  const photos = await takePhotos(page, PHOTOS);
  // The photos must go to the conversation that the test later finds in the list by this same
  // title.
  await editDatabase(page, (database) => {
    const { id } = database
      .prepare("SELECT id FROM conversations WHERE title = 'Person 0'")
      .get() as { id: string };
    sendPhotos(database, id, photos);
  });
}, 300_000);

// The setup may fail before there is a phone, hence the optional call.
afterAll(() => phone?.close());

/**
 * Gives the milliseconds of one opening. The pauses around Escape keep its closing from running
 * into the next tap.
 */
async function open(x: number, y: number): Promise<number> {
  await page.touchscreen.tap(x, y);
  const ms = await page.evaluate(() => picturesShown);
  await pause(1_000);
  await page.keyboard.press('Escape');
  await pause(1_000);
  return ms;
}

test('a photo opens nearly as soon as a bare one', async () => {
  const own: number[] = [];
  const bare: number[] = [];
  // In turns, so that the machine is as busy for both.
  for (let turn = 0; turn < TURNS; turn += 1) {
    // By way of a blank page the next address is loaded in full, even if only its hash were
    // different.
    await page.goto('about:blank');
    await page.goto(`${phone.bareUrl}#photo`);
    await page.getByTestId('bare-button').waitFor();
    await pause(1_000);
    // Only now, so that loading and settling are not slowed as well.
    await phone.slowDown();
    for (let count = 0; count < OPENINGS; count += 1)
      bare.push(await open(100, 10));
    await phone.speedUp();

    await page.goto('about:blank');
    await page.goto(new URL('/', phone.bareUrl).href);
    await page
      .getByTestId('chat-row')
      .filter({ has: page.getByText('Person 0', { exact: true }) })
      .click();
    await page.getByRole('button', { name: 'Open image' }).first().waitFor();
    await pause(3_000);
    await phone.slowDown();
    for (let count = 0; count < OPENINGS; count += 1)
      own.push(await open(100, 320));
    await phone.speedUp();
  }
  console.info(`tap to a photo: ${middleOf(own)} against ${middleOf(bare)} ms`);
  // Each middle is that of 20 openings, 4 turns of 5. At 90 ms against 50 the ratio is 1.8, over
  // 1.5 although under 100 ms.
  within('tap to a photo / a bare one', middleOf(own) / middleOf(bare), 1.5);
  within('tap to a photo in the viewer', middleOf(own), 100, 'ms');
});
