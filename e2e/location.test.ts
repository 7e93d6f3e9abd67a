/*
 * Follows one shared position across two phones: Amal sends a fixed point, then live ones, and
 * Omar's chat has to show the coordinates, the map and the end. Permission and position are set on
 * the browser context, which outlives a page, so the page opened after the first is closed still
 * stands where Amal last went. The steps build on each other: the ended shares counted near the
 * close include the first live one.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { picture } from './phone';
import { button, choose, clipboardOf, seen } from './talk';
import { twoInChat } from './twoInChat';

async function carry(page: Page, latitude: number, longitude: number) {
  await page.context().grantPermissions(['geolocation']);
  await page.context().setGeolocation({ latitude, longitude });
}

/** The sheet may ask for the photos first. */
const keepPhotosShut = (page: Page) =>
  page.addLocatorHandler(button(page, 'Don’t allow'), (no) => no.click());

async function share(page: Page, ...choices: string[]) {
  await button(page, 'Attach a file').click();
  for (const choice of ['Location', ...choices])
    await button(page, choice).click();
}

/**
 * The name is matched as a part, so this also finds a live card, whose name goes on with a place
 * and “Live · until”.
 */
const map = (page: Page) =>
  seen(page.getByRole('button', { name: 'View on map' }));

/** Which pieces of the town the newest map shows. */
const tiles = (page: Page) =>
  map(page)
    .first()
    .locator('img')
    .evaluateAll((images: HTMLImageElement[]) =>
      images.map(({ src }) => src.split('/tiles/')[1]).sort(),
    );

test('a friend is found on a map, and followed until they stop or close the page', async () => {
  const { amal, omar } = await twoInChat();
  await carry(amal, 33.9012, 35.4901);
  await keepPhotosShut(amal);
  await share(amal, 'Send your current location');
  await omar.getByTestId('chat-row').click();
  await seen(omar.getByText('33.90120, 35.49010')).waitFor();
  expect(await tiles(omar)).toHaveLength(2);

  await share(amal, 'Share live location', '15 minutes');
  const isRead = { name: /^View on map: .+, Live · until/ };
  await seen(omar.getByRole('button', isRead)).waitFor();
  await seen(amal.getByText('Sharing live location')).waitFor();
  await picture(amal, 'location-own');
  // The names of the tiles are kept from before the move. The map follows some time after it, so
  // the comparison is polled.
  const before = await tiles(omar);
  await carry(amal, 33.95, 35.49);
  await expect.poll(() => tiles(omar)).not.toEqual(before);
  await seen(omar.getByText('33.95000, 35.49000')).waitFor();
  await picture(omar, 'location-incoming');

  const address = amal.url();
  await amal.close();
  const again = await amal.context().newPage();
  await again.goto(address);
  await seen(omar.getByText('Live location ended')).waitFor();
  await seen(again.getByText('Live location ended')).waitFor();
  await picture(omar, 'location-ended');

  // A handler belongs to its page, so the new page needs one of its own.
  await keepPhotosShut(again);
  await share(again, 'Share live location', '1 hour');
  await seen(omar.getByText(/^Live · until/)).waitFor();
  // The bar and the card end together, whatever the server says meanwhile.
  await again.route('**/live_locations*', (route) => route.abort());
  const stops = seen(again.getByRole('button', { name: 'Stop sharing' }));
  await expect.poll(() => stops.count()).toBe(2);
  await stops.last().click();
  // Waiting for the first match to be detached means that no such button is left, neither in the
  // bar nor on the card.
  await stops.first().waitFor({ state: 'detached' });
  expect(await seen(again.getByText('Live location ended')).count()).toBe(2);
  await expect
    .poll(() => seen(omar.getByText('Live location ended')).count())
    .toBe(2);
  await choose(map(omar).first(), 'Copy');
  await expect.poll(() => clipboardOf(omar)).toBe('33.95000, 35.49000');

  // In a cellar, too, nobody is live who has stopped.
  await omar.route('**/live_locations*', (route) => route.abort());
  // With the requests cut off, the ended state has to come from what the phone itself has kept.
  await omar.reload();
  await expect
    .poll(() => seen(omar.getByText('Live location ended')).count())
    .toBe(2);
});
