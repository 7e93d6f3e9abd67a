import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, inject, test } from 'vitest';

import { serveApplication } from '../../scripts/serve.mjs';
import { buildForBrowser } from '../../scripts/steps.mjs';
import { middleOf, within } from '../../test/measure';
import { shareStatus } from '../../test/shareStatus';
import { mediaFolder } from '../mediaFolder';
import { slowDown } from '../phone';
import { openPhoneInUse, pause } from '../phoneInUse';
import { openPhoneOnDisk } from '../phoneOnDisk';
import { takePhotos } from '../photos';
import { moveIn } from '../signUp';
import { letPageTap } from '../tapInPage';
import { button } from '../talk';
import { friendOf, rowOf } from './friends';

const FRIENDS = ['Sara', 'Omar', 'Lina', 'Ziad', 'Huda'];
const PHOTOS = 3;
const STARTS = 7;
/** By then the next photo is there, and its own 5 s are far from over. */
const AHEAD_MS = 1_500;
const BYTES_A_SECOND = 1_000_000 / 8;

declare global {
  /** From the last tap until another photo than before it can be seen. */
  var photoShown: Promise<number>;
}

/** Runs in the page before the application. */
function watchPhotos(): void {
  const { width: empty } = document.createElement('canvas');
  const shown = () =>
    [
      ...document.querySelectorAll<HTMLCanvasElement>(
        '[aria-live] > :not([aria-hidden=true]) canvas',
      ),
    ].find(({ width }) => width !== empty) ??
    // The bare one.
    [...document.querySelectorAll<HTMLImageElement>('[role=img] > img')].find(
      ({ complete }) => complete,
    );
  addEventListener(
    'click',
    ({ timeStamp }) => {
      const before = shown();
      globalThis.photoShown = new Promise((resolve) => {
        const look = () => {
          const now = shown();
          if (now === undefined || now === before) requestAnimationFrame(look);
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

/** Runs in the page: a photo as full of things as a camera's. */
function drawPhoto(): string {
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [1_200, 1_600];
  const pen = canvas.getContext('2d');
  for (let leaf = 0; pen && leaf < 6_000; leaf += 1) {
    pen.fillStyle = `hsl(${leaf % 360} 50% 50% / 0.5)`;
    const [x, y] = [Math.random() * 1_200, Math.random() * 1_600];
    pen.fillRect(x, y, 60 * Math.random(), 60 * Math.random());
  }
  return canvas.toDataURL('image/jpeg', 0.7).split(',')[1] ?? '';
}

let application: { url: string; close: () => void };
let page: Page;

const newPhoto = async () =>
  Buffer.from(await page.evaluate(drawPhoto), 'base64');

beforeAll(async () => {
  const folder = await buildForBrowser();
  const backendUrl = inject('backendUrl');
  application = await serveApplication({ folder, port: 0, backendUrl });
  page = await openPhoneOnDisk(application.url);
  await page.addInitScript(watchPhotos);
  await moveIn(page, 'Amal Haddad', application.url);
}, 300_000);

afterAll(() => application?.close());

test('statuses come at once', async () => {
  await page.getByRole('tab', { name: 'Updates' }).click();
  const first: number[] = [];
  const next: number[] = [];
  const again: number[] = [];
  for (const name of FRIENDS) {
    const friend = await friendOf(page, name);
    for (let photo = 0; photo < PHOTOS; photo += 1)
      await shareStatus(friend, { kind: 'image', file: await newPhoto() });
    const open = async () => {
      await rowOf(page, name).waitFor();
      await page.waitForTimeout(AHEAD_MS);
      await slowDown(page);
      await rowOf(page, name).click();
      await button(page, 'Next status').waitFor();
      return page.evaluate(() => photoShown);
    };
    const close = async () => {
      await slowDown(page, 1);
      await button(page, 'Close').click();
    };
    first.push(await open());
    for (let photo = 1; photo < PHOTOS; photo += 1) {
      await page.waitForTimeout(AHEAD_MS);
      await page.touchscreen.tap(250, 300);
      next.push(await page.evaluate(() => photoShown));
    }
    await close();
    again.push(await open());
    await close();
  }
  within('tap to the first status', middleOf(first), 100, 'ms');
  within('tap to the next photo', middleOf(next), 50, 'ms');
  within('tap to a status that was seen before', middleOf(again), 100, 'ms');
});

test('on a slow line a photo has all of it', async () => {
  const rania = await friendOf(page, 'Rania');
  const file = await newPhoto();
  const following = await newPhoto();
  const line = await page.context().newCDPSession(page);
  await line.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 0,
    downloadThroughput: BYTES_A_SECOND,
    uploadThroughput: BYTES_A_SECOND,
  });
  await shareStatus(rania, { kind: 'image', file });
  await shareStatus(rania, { kind: 'image', file: following });
  await rowOf(page, 'Rania').click();
  const time = await page.evaluate(() => photoShown);
  const alone = (1_000 * file.length) / BYTES_A_SECOND;
  within('photo on a slow line / its file alone', time / alone, 1.2);
});

/** Runs in the page. */
async function readPhoto(folder: FileSystemDirectoryHandle, name: string) {
  const file = await (await folder.getFileHandle(name)).getFile();
  return [...new Uint8Array(await file.arrayBuffer())];
}

test('the first photo after a start comes soon after a bare one would', async () => {
  const phone = await openPhoneInUse({ watch: watchPhotos });
  const { page } = phone;
  await page.setViewportSize({ width: 390, height: 800 });
  await page.addInitScript(letPageTap);

  async function tapOn(target: Locator): Promise<number> {
    const box = await target.boundingBox();
    if (!box) throw new Error('There is nothing to tap on');
    const middle = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
    await phone.slowDown();
    await page.evaluate((at) => tapAt(at, performance.now() + 1_000), middle);
    // Until it is there the page has no time for questions.
    await pause(4_000);
    const ms = await page.evaluate(() => photoShown);
    await phone.speedUp();
    return ms;
  }

  const own: number[] = [];
  const bare: number[] = [];
  // In turns, so that the machine is as busy for both.
  for (let turn = 0; turn < STARTS; turn += 1) {
    // The application clears it away: no chat has it.
    const [photo] = await takePhotos(page, 1);
    const folder = await mediaFolder(page);
    const file = await folder.evaluate(readPhoto, photo?.name ?? '');
    await page.goto(`${phone.bareUrl}#photo`);
    await page.getByTestId('bare-button').waitFor();
    await pause(1_000);
    bare.push(await tapOn(page.getByTestId('bare-button')));

    const name = `Friend${turn}`;
    const friend = await friendOf(page, name);
    await shareStatus(friend, { kind: 'image', file: Buffer.from(file) });
    await page.goto('about:blank');
    await page.goto(new URL('/', phone.bareUrl).href);
    await page.getByTestId('chat-row').first().waitFor();
    await pause(5_000);
    await page.getByRole('tab', { name: 'Updates' }).click();
    await rowOf(page, name).waitFor();
    await pause(3_000);
    own.push(await tapOn(rowOf(page, name)));
  }
  phone.close();
  console.info(`first photo: ${middleOf(own)} against ${middleOf(bare)} ms`);
  within('first photo / a bare one', middleOf(own) / middleOf(bare), 3);
});
