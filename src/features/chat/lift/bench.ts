import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

import { takePictures } from '../../../../e2e/cameraRoll';
import { slowDown } from '../../../../e2e/phone';
import { pause } from '../../../../e2e/phoneInUse';
import { serveBuild } from '../../../../e2e/serveBuild';
import { button, write } from '../../../../e2e/talk';
import { offerFiles, twoInChat } from '../../../../e2e/twoInChat';
import { middleOf, within } from '../../../../test/measure';

const ROUNDS = 7;

type Frame = {
  /** Since the tap. */
  ms: number;
  /** Upper ends of the field and of the panel, and the lower one of the messages. */
  field: number;
  panel: number;
  messages: number;
};

declare global {
  var slide: Promise<Frame[]>;
}

/** Runs in the page: notes where things stand in each frame after the next tap. */
function watchSlide(panel: string): void {
  const places = (selector: string) =>
    [...document.querySelectorAll(selector)]
      .map((element) => element.getBoundingClientRect())
      .filter(({ width }) => width > 0);
  globalThis.slide = new Promise((resolve) => {
    const frames: Frame[] = [];
    const look = (tappedAt: number) => {
      const ms = performance.now() - tappedAt;
      frames.push({
        ms,
        field: places('textarea')[0]?.top ?? NaN,
        panel: places(panel)[0]?.top ?? Infinity,
        messages: Math.max(
          ...places('[data-testid=message]').map(({ bottom }) => bottom),
        ),
      });
      if (ms < 1_500) requestAnimationFrame(() => look(tappedAt));
      else resolve(frames);
    };
    addEventListener('click', ({ timeStamp }) => look(timeStamp), {
      capture: true,
      once: true,
    });
  });
}

let page: Page;
let close = () => {};

beforeAll(async () => {
  const application = await serveBuild();
  close = application.close;
  const { amal } = await twoInChat({ address: application.url });
  page = amal;
  for (let count = 0; count < 12; count += 1)
    await write(page, `There are ${count} lemons left`);
  await offerFiles(page, await takePictures(page, 'yellow'));
  await button(page, 'Attach a file').click();
  await pause(3_000);
  await slowDown(page);
}, 300_000);

afterAll(() => close());

test.each([
  {
    what: 'attachment sheet',
    open: 'Attach a file',
    close: 'Attach a file',
    panel: '[aria-label=Gallery]',
  },
  {
    what: 'emoji panel',
    open: 'Open emoji picker',
    close: 'Show keyboard',
    panel: '[role=tab][aria-label=Emoji]',
  },
])('the field and the messages rise with the $what', async (panel) => {
  const begins: number[] = [];
  const gaps: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    await page.evaluate(watchSlide, panel.panel);
    await button(page, panel.open).click();
    const frames = await page.evaluate(() => slide);
    const [first, last] = [frames[0]!, frames.at(-1)!];
    const moving = frames.filter(({ field }) => field !== first.field);
    expect(new Set(moving.map(({ field }) => field)).size).toBeGreaterThan(2);
    begins.push(moving[0]!.ms);
    for (const { field, panel, messages } of moving)
      gaps.push(
        panel - field - (last.panel - last.field),
        Math.abs(field - messages - (last.field - last.messages)),
      );
    await button(page, panel.close).first().click();
    await pause(1_000);
  }
  within(`tap to first movement, ${panel.what}`, middleOf(begins), 200, 'ms');
  within('widest gap on the way', Math.max(...gaps), 16, 'points');
});
