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

const PHOTOS = 2_000;
const OPENINGS = 9;

const watch = watchPictures({
  selector: '[aria-label="Open shared photo"] img',
  count: 3,
  minWidth: 1,
});

let phone: PhoneInUse;
let page: Page;

beforeAll(async () => {
  phone = await openPhoneInUse({ watch, withFriend: 20_000 });
  page = phone.page;
  const photos = await takePhotos(page, 20);
  await editDatabase(page, (database) => {
    const { id } = database
      .prepare(
        'SELECT conversation_id AS id FROM messages GROUP BY 1 ORDER BY COUNT(*) DESC LIMIT 1',
      )
      .get() as { id: string };
    sendPhotos(
      database,
      id,
      Array.from({ length: PHOTOS }, (_, at) => photos[at % photos.length]!),
    );
  });
}, 300_000);

afterAll(() => phone?.close());

test('what a long chat holds stands there at once', async () => {
  await page
    .getByTestId('chat-row')
    .filter({ has: page.getByText('Omar Nasser', { exact: true }) })
    .click();
  const profile = page.getByRole('button', { name: 'View profile' });
  await profile.waitFor();
  await pause(3_000);
  await phone.slowDown();
  const times: number[] = [];
  for (let opening = 0; opening < OPENINGS; opening += 1) {
    await profile.tap();
    await page.getByText(`Media · ${PHOTOS}`).waitFor();
    times.push(await page.evaluate(() => picturesShown));
    await page.goBack();
    await pause(1_000);
  }
  await phone.speedUp();
  within('tap to the first shared photos', middleOf(times), 450, 'ms');
});
