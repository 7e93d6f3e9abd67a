import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

import { addTasks } from '../../../e2e/longUse';
import { slowDown } from '../../../e2e/phone';
import { editDatabase } from '../../../e2e/phoneDatabase';
import { pause } from '../../../e2e/phoneInUse';
import { openPhoneOnDisk } from '../../../e2e/phoneOnDisk';
import { serveBuild } from '../../../e2e/serveBuild';
import { signUp } from '../../../e2e/signUp';
import { middleOf, within } from '../../../test/measure';

const OPEN = 1_000;
const DONE = 5_000;
const TICKS = 7;

/** Points a second: as quick as a finger throws a list. */
const FLING = 8_000;

let page: Page;
let close = () => {};

beforeAll(async () => {
  const application = await serveBuild();
  close = application.close;
  page = await openPhoneOnDisk(application.url);
  await signUp(page, 'Amal Haddad');
  await editDatabase(page, (database) =>
    addTasks(database, { open: OPEN, done: DONE }),
  );
  await page.getByRole('tab', { name: 'To-Do' }).click();
  await page.getByTestId('todo-row').first().waitFor();
  await pause(3_000);
  await slowDown(page);
}, 300_000);

afterAll(() => close());

/** Runs in the page: from pressing a task until its tick can be seen. */
async function tick(place: number): Promise<number> {
  const boxes = document.querySelectorAll<HTMLElement>(
    '[data-testid=todo-row] [role=checkbox]',
  );
  const box = boxes[place];
  const since = performance.now();
  box?.click();
  while (box?.getAttribute('aria-checked') !== 'true')
    await new Promise(requestAnimationFrame);
  // The next frame begins when this one can be seen.
  await new Promise(requestAnimationFrame);
  return performance.now() - since;
}

test(`a tick comes at once among ${OPEN + DONE} tasks`, async () => {
  const times: number[] = [];
  for (let count = 0; count < TICKS; count += 1) {
    times.push(await page.evaluate(tick, count % 3));
    // Some fall into the time in which what was ticked off before is read anew.
    await pause(700 + 200 * count);
  }
  within('tap to tick', middleOf(times), 100, 'ms');
  within('… at worst', Math.max(...times), 200, 'ms');
});

/** Runs in the page: which part of the list's height shows tasks, in each frame. */
function watchRows(): void {
  const covered: number[] = [];
  Reflect.set(globalThis, 'covered', covered);
  const list = document.querySelector('[data-testid=todo-list]');
  const view = list?.getBoundingClientRect();
  function look(): void {
    if (!view) return;
    let height = 0;
    for (const row of document.querySelectorAll('[data-testid=todo-row]')) {
      const { top, bottom } = row.getBoundingClientRect();
      height += Math.max(
        0,
        Math.min(bottom, view.bottom) - Math.max(top, view.top),
      );
    }
    covered.push(height / view.height);
    requestAnimationFrame(look);
  }
  look();
}

test('a quick finger sees no gap, also among those that are done', async () => {
  await page
    .getByTestId('todo-list')
    .evaluate((list) => void (list.scrollTop = 1e7));
  await page.getByTestId('todo-completed').click();
  await pause(3_000);
  const devtools = await page.context().newCDPSession(page);
  await page.evaluate(watchRows);
  for (const yDistance of [-24_000, 20_000])
    await devtools.send('Input.synthesizeScrollGesture', {
      ...{ x: 180, y: 400, yDistance, speed: FLING },
      // A touch made this way moves nothing.
      gestureSourceType: 'mouse',
      preventFling: true,
    });
  const covered = await page.evaluate(
    () => Reflect.get(globalThis, 'covered') as number[],
  );
  expect(covered.length).toBeGreaterThan(20);
  // The headings of the sections stand between tasks.
  const gaps = covered.filter((part) => part < 0.75).length;
  within(`frames with a gap, of ${covered.length}`, gaps, 0, 'frames');
});
