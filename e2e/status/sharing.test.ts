import type { Locator, Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';

import { done, keepContact } from '../../test/people';
import { shareStatus } from '../../test/shareStatus';
import { callByVoice, openCaller } from '../calls/callers';
import { takePictures } from '../cameraRoll';
import { clientOf } from '../clientOf';
import { picture, touch } from '../phone';
import { openPhoneOf } from '../signUp';
import { button, findByUsername, readsAfter, seen } from '../talk';
import { friendOf, rowOf } from './friends';

/** Until a press counts as a long one. */
const HOLD_MS = 1_000;

async function pick(page: Page, kind: 'image' | 'video'): Promise<void> {
  const files = await takePictures(page, 'yellow');
  await page.getByTestId('add-status').click();
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    button(page, 'Photo / Video').click(),
  ]);
  const file = files.find(({ mimeType }) => mimeType.startsWith(kind));
  await chooser.setFiles(file ?? []);
}

/** The first such request, which waits until it is let go. */
const heldBack = (page: Page, address: RegExp) =>
  new Promise<Route>((resolve) => {
    void page.route(address, resolve, { times: 1 });
  });

/** From the middle, as parts of the photo's area of 9:16 in this room. */
async function placeOn(room: Locator, sticker: Locator): Promise<number[]> {
  const [around, box] = [await room.boundingBox(), await sticker.boundingBox()];
  if (!around || !box) throw new Error('One of them is not drawn');
  const width = Math.min(around.width, (around.height * 9) / 16);
  const fromMiddle = (start: 'x' | 'y', length: 'width' | 'height') =>
    box[start] + box[length] / 2 - around[start] - around[length] / 2;
  return [
    fromMiddle('x', 'width') / width,
    fromMiddle('y', 'height') / ((width * 16) / 9),
  ];
}

test('a dressed photo is shared once, looks the same elsewhere and is answered', async () => {
  const tablet = { width: 820, height: 1180 };
  const [{ page: amal }, { page: omar }] = await Promise.all([
    openPhoneOf('Amal Haddad'),
    openPhoneOf('Omar Nasser', { language: 'ar', size: tablet }),
  ]);
  const [author, reader] = [await clientOf(amal), await clientOf(omar)];
  await keepContact(author, reader);
  await keepContact(reader, author);
  await omar.getByRole('tab', { name: 'المستجدات' }).click();
  await amal.getByRole('tab', { name: 'Updates' }).click();

  await pick(amal, 'image');
  await button(amal, 'Crop').click();
  await button(amal, 'Square').click();
  await button(amal, 'Done').click();
  await button(amal, 'Square').waitFor({ state: 'hidden' });
  await button(amal, 'Add emoji').click();
  await button(amal, '🔥').click();
  const fire = amal.getByRole('group', { name: '🔥' });
  const finger = await touch(fire);
  await finger.slide({ x: -80, y: -120 });
  await finger.lift();
  await picture(amal, 'sharing-dressed');

  await amal.route(
    /rpc\/post_status/,
    async (route) => {
      await route.fetch();
      await route.abort();
    },
    { times: 1 },
  );
  const shareIt = () => button(amal, 'Share status').click();
  await readsAfter(amal, 'Could not reach the server.', shareIt);
  await shareIt();
  await fire.waitFor({ state: 'detached' });
  const statuses = await done(
    author.client.from('statuses').select('overlays, media_path'),
  );
  expect(statuses).toHaveLength(1);
  const { overlays, media_path } = statuses[0]!;
  const files = author.client.storage.from('status-media');
  const stored = await files.list(author.id);
  expect(stored.data?.map(({ name }) => `${author.id}/${name}`)).toEqual([
    media_path,
  ]);

  await button(omar, 'عرض حالة Amal Haddad').click();
  // Whoever writes has all the time.
  const reply = omar.getByLabel('الرد على هذه الحالة');
  await reply.click();
  const [x, y] = await placeOn(
    omar.locator('body'),
    seen(omar.getByText('🔥')).first(),
  );
  expect(x).toBeCloseTo(overlays[0].x - 0.5, 2);
  expect(y).toBeCloseTo(overlays[0].y - 0.5, 2);
  await picture(omar, 'sharing-tablet');
  await button(omar, 'الإعجاب بهذه الحالة').click();
  await reply.fill('جميل');
  await button(omar, 'إرسال الرد').click();

  await button(amal, 'View my status').click();
  await button(amal, 'Seen by 1').click();
  await amal.getByText('Seen by 1  ·  ❤️ 1').waitFor();
  await amal.keyboard.press('Escape');
  await amal.getByRole('dialog').waitFor({ state: 'detached' });
  await button(amal, 'Close').click();
  await amal.getByRole('tab', { name: 'Chats' }).click();
  await amal.reload();
  // The photo comes while another screen lies over it.
  const photo = heldBack(amal, /\/object\/sign\/status-media\/.*token=/);
  await amal.getByTestId('chat-row').click();
  await seen(amal.getByText('جميل')).waitFor();
  const hasCome = amal.waitForEvent('requestfinished', (request) =>
    request.url().includes('/sign/status-media/'),
  );
  await photo;
  await button(amal, 'View profile').click();
  await button(amal, 'Go back').waitFor();
  await (await photo).continue();
  await hasCome;
  await button(amal, 'Go back').click();
  // As wide as a canvas is before anything was drawn.
  const isEmpty = (canvas: HTMLCanvasElement) => canvas.width === 300;
  await expect.poll(() => amal.locator('canvas').evaluate(isEmpty)).toBe(false);
  await picture(amal, 'sharing-answer');
  await button(amal, 'Go back').click();

  await amal.getByRole('tab', { name: 'Updates' }).click();
  await pick(amal, 'video');
  const upload = heldBack(amal, /\/object\/status-media\//);
  await amal.getByTestId('share-status').click();
  await upload;
  // The browser asks first.
  amal.once('dialog', (question) => void question.accept());
  await readsAfter(amal, 'Could not post your status.', () => amal.reload());
});

test('a video waits in silence while somebody calls, and goes on afterwards', async () => {
  const omar = await openCaller('Omar Nasser');
  const ziad = await openCaller('Ziad Khoury');
  const sara = await friendOf(omar, 'Sara');
  const { client, id } = await clientOf(omar);
  const { username } = await done(
    client.from('profiles').select('username').eq('id', id).single(),
  );
  await findByUsername(ziad, username, 'Omar Nasser');
  const files = await takePictures(omar, 'yellow');
  const file = files.find(({ mimeType }) => mimeType.startsWith('video/'));
  await shareStatus(sara, { kind: 'video', file: file?.buffer });
  await omar.getByRole('tab', { name: 'Updates' }).click();

  // It is short: a finger holds it from its beginning.
  const film = heldBack(omar, /\/object\/sign\/status-media\/.*token=/);
  await rowOf(omar, 'Sara').click();
  const finger = await touch(button(omar, 'Next status'));
  await omar.waitForTimeout(HOLD_MS);
  await (await film).continue();
  const video = omar.locator('video');
  const isMuted = () => video.evaluate((one: HTMLVideoElement) => one.muted);
  await expect.poll(isMuted).toBe(false);
  await callByVoice(ziad);
  await button(omar, 'Decline').waitFor();
  await finger.lift();
  await expect.poll(isMuted).toBe(true);
  await button(omar, 'Decline').click();
  await omar.getByText('Viewed updates').waitFor();
});
