import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';

import { middleOf, within } from '../../test/measure';
import { slowDown, touch } from '../phone';
import { serveBuild } from '../serveBuild';
import { button } from '../talk';
import { twoInChat } from '../twoInChat';

const TIMES = 9;

let application: { url: string; close: () => void };

beforeAll(async () => {
  application = await serveBuild();
}, 300_000);
afterAll(() => application?.close());

declare global {
  /** From the press until the microphone records. */
  var recordsAfter: number | undefined;
}

/** Runs in the page before anything else. */
function watchMicrophone(): void {
  let pressedAt = 0;
  const notePress = ({ timeStamp }: Event) => {
    pressedAt = timeStamp;
    globalThis.recordsAfter = undefined;
  };
  window.addEventListener('pointerdown', notePress, true);
  const { start } = MediaRecorder.prototype;
  MediaRecorder.prototype.start = function (every) {
    this.addEventListener('start', () => {
      globalThis.recordsAfter = performance.now() - pressedAt;
    });
    start.call(this, every);
  };
}

/** Runs in a page that has nothing but a button. */
function recordWhileHeld(): void {
  const held = document.createElement('button');
  held.textContent = 'Record';
  held.style.touchAction = 'none';
  document.body.append(held);
  let end = () => {};
  held.onpointerdown = async () => {
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
    const recorder = new MediaRecorder(stream);
    recorder.start(250);
    end = () => {
      recorder.stop();
      for (const track of stream.getTracks()) track.stop();
    };
  };
  held.onpointerup = () => end();
}

async function press(page: Page, name: string): Promise<number> {
  const finger = await touch(button(page, name));
  await page.waitForFunction(() => recordsAfter !== undefined);
  const time = await page.evaluate(() => recordsAfter ?? 0);
  await finger.slide({ x: -130 });
  await finger.lift();
  return time;
}

test('the microphone records soon after the press', async () => {
  const address = application.url;
  const { amal: page } = await twoInChat({ address });
  await button(page, 'Record voice message').waitFor();
  const context = page.context();
  await context.addInitScript(watchMicrophone);
  await page.reload();

  const bare = await context.newPage();
  await bare.route('**/bare', (route) =>
    route.fulfill({ contentType: 'text/html', body: '<body></body>' }),
  );
  await bare.goto(`${address}/bare`);
  await bare.evaluate(recordWhileHeld);

  for (const one of [page, bare]) await slowDown(one);
  const own: number[] = [];
  const beside: number[] = [];
  // In turns, so that the machine is as busy for both.
  for (let count = 0; count < TIMES; count += 1) {
    await bare.bringToFront();
    const plain = await press(bare, 'Record');
    await page.bringToFront();
    const time = await press(page, 'Record voice message');
    own.push(time);
    beside.push(time / plain);
  }
  console.info(`the microphone records after ${Math.round(middleOf(own))} ms`);
  within('the same beside a page with nothing else', middleOf(beside), 2);
});
