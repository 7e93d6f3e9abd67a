import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';

import { editDatabase } from '../../../../e2e/phoneDatabase';
import {
  openPhoneInUse,
  pause,
  type PhoneInUse,
} from '../../../../e2e/phoneInUse';
import { sendPhotos, takePhotos } from '../../../../e2e/photos';
import { middleOf, within } from '../../../../test/measure';

const PHOTOS = 2_000;
const OPENINGS = 9;

declare global {
  /** From the last tap until the first row of photos can be seen. */
  var tilesShown: Promise<number>;
}

/** Runs in the page before the application. */
function watchTiles(): void {
  const isShown = () =>
    [
      ...document.querySelectorAll<HTMLImageElement>(
        '[aria-label="Open shared photo"] img',
      ),
    ].filter(({ complete, naturalWidth }) => complete && naturalWidth > 0)
      .length >= 3;
  addEventListener(
    'click',
    ({ timeStamp }) => {
      globalThis.tilesShown = new Promise((resolve) => {
        const look = () => {
          if (!isShown()) requestAnimationFrame(look);
          // The next frame begins when this one can be seen.
          else
            requestAnimationFrame(() => resolve(performance.now() - timeStamp));
        };
        requestAnimationFrame(look);
      });
    },
    true,
  );
}

let phone: PhoneInUse;
let page: Page;

beforeAll(async () => {
  phone = await openPhoneInUse({ watch: watchTiles, withFriend: 20_000 });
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
    times.push(await page.evaluate(() => tilesShown));
    await page.goBack();
    await pause(1_000);
  }
  await phone.speedUp();
  within('tap to the first shared photos', middleOf(times), 450, 'ms');
});
