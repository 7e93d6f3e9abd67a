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
const OPENINGS = 12;

const watch = watchPictures({
  selector: '[role=img] img',
  count: 1,
  minWidth: 321,
});

let phone: PhoneInUse;
let page: Page;

beforeAll(async () => {
  phone = await openPhoneInUse({ watch, withFriend: 100 });
  page = phone.page;
  const photos = await takePhotos(page, PHOTOS);
  await editDatabase(page, (database) => {
    const { id } = database
      .prepare("SELECT id FROM conversations WHERE title = 'Person 0'")
      .get() as { id: string };
    sendPhotos(database, id, photos);
  });
}, 300_000);

afterAll(() => phone?.close());

test('a photo opens at once', async () => {
  await page
    .getByTestId('chat-row')
    .filter({ has: page.getByText('Person 0', { exact: true }) })
    .click();
  await page.getByRole('button', { name: 'Open image' }).first().waitFor();
  await pause(3_000);
  await phone.slowDown();
  const times: number[] = [];
  for (let opening = 0; opening < OPENINGS; opening += 1) {
    await page.touchscreen.tap(100, 320);
    await page.getByTestId('media-viewer-close').waitFor();
    times.push(await page.evaluate(() => picturesShown));
    await page.keyboard.press('Escape');
    await page.getByTestId('media-viewer-close').waitFor({ state: 'hidden' });
    await pause(1_000);
  }
  await phone.speedUp();
  within('tap to a photo in the viewer', middleOf(times), 100, 'ms');
});
