import type { CDPSession, Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';

import { openPhone, slowDown } from '../../../../e2e/phone';
import { pause } from '../../../../e2e/phoneInUse';
import { serveBuild } from '../../../../e2e/serveBuild';
import { signUp } from '../../../../e2e/signUp';
import { button, findByUsername } from '../../../../e2e/talk';
import { middleOf, within } from '../../../../test/measure';

const STROKES_BEFORE = 99;
const MEASURED = 9;
/** On each stroke, one for each frame. */
const PLACES = 40;
const FRAME_MS = 1_000 / 60;

declare global {
  var counted: { since: number; frames: number } | undefined;
}

let application: { url: string; close: () => void };
let page: Page;
let finger: CDPSession;

beforeAll(async () => {
  application = await serveBuild();
  const address = application.url;
  const [amal, omar] = [
    await openPhone({ address }),
    await openPhone({ address }),
  ];
  const { username } = await signUp(omar.page, 'Omar Darwish');
  await signUp(amal.page, 'Amal Haddad');
  await amal.context.grantPermissions(['camera']);
  page = amal.page;
  finger = await amal.context.newCDPSession(page);
  await findByUsername(page, username, 'Omar Darwish');
  await button(page, 'Take a photo').click();
  await page.getByRole('button', { name: 'Take photo', exact: true }).click();
  await button(page, 'Draw').click();
  await pause(1_000);
}, 300_000);

afterAll(() => application?.close());

/** A scribble over the whole photo, which another one doesn't cover. */
async function draw(number: number): Promise<void> {
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', at?: number) =>
    finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints:
        at === undefined
          ? []
          : [
              {
                x: 180 + 130 * Math.cos((at + 7 * number) / 9),
                y: 310 + 80 * Math.sin((1.3 * at + 5 * number) / 7),
              },
            ],
    });
  const start = performance.now();
  const touches = [touch('touchStart', 0)];
  for (let at = 1; at < PLACES; at += 1) {
    await pause(start + at * FRAME_MS - performance.now());
    touches.push(touch('touchMove', at));
  }
  await Promise.all(touches);
  await touch('touchEnd');
}

/** Runs in the page: how long a frame took since the last call. */
function frameTime(): number {
  const before = globalThis.counted;
  const now = { since: performance.now(), frames: 0 };
  globalThis.counted = now;
  const count = () => {
    now.frames += 1;
    if (globalThis.counted === now) requestAnimationFrame(count);
  };
  requestAnimationFrame(count);
  return before ? (now.since - before.since) / before.frames : 0;
}

test('the hundredth stroke follows the finger like the first', async () => {
  for (let number = 0; number < STROKES_BEFORE; number += 1) await draw(number);
  await slowDown(page);
  const times: number[] = [];
  for (let number = 0; number < MEASURED; number += 1) {
    await page.evaluate(frameTime);
    await draw(STROKES_BEFORE + number);
    times.push(await page.evaluate(frameTime));
  }
  within('a frame while drawing, after 99 strokes', middleOf(times), 24, 'ms');
});
