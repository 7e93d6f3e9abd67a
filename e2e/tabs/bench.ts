import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';

import { middleOf, within } from '../../test/measure';
import { shareStatus } from '../../test/shareStatus';
import { addCalls, addTasks } from '../longUse';
import { editDatabase } from '../phoneDatabase';
import { openPhoneInUse, pause, type PhoneInUse } from '../phoneInUse';
import { friendOf } from '../status/friends';

const TABS = ['Updates', 'To-Do', 'Calls', 'Settings'];
const FRIENDS = 15;
const TURNS = 5;
/** By then the other tabs have been drawn ahead. */
const START_MS = 7_000;

declare global {
  /** From the last tap until rows stand down to the end of the screen. */
  var filled: Promise<number>;
}

/** Runs in the page before the application. */
function watchTabs(): void {
  const ROWS = [
    ...['status-author', 'todo-row', 'call-row', 'settings-sign-out'],
    'message', // Of the bare rows.
  ].map((name) => `[data-testid=${name}]`);
  const isFilled = () => {
    const bar = document.querySelector('[role=tablist]');
    const end = bar?.getBoundingClientRect().top ?? 0;
    return [...document.querySelectorAll(ROWS.join())].some((row) => {
      if (row.closest('[aria-hidden=true]')) return false;
      const { left, bottom } = row.getBoundingClientRect();
      return left >= 0 && left < innerWidth && bottom >= end;
    });
  };
  addEventListener(
    'click',
    ({ timeStamp }) => {
      globalThis.filled = new Promise((resolve) => {
        const look = () =>
          requestAnimationFrame(
            // The next frame begins when this one can be seen.
            isFilled() ? () => resolve(performance.now() - timeStamp) : look,
          );
        requestAnimationFrame(look);
      });
    },
    true,
  );
}

let phone: PhoneInUse;
let page: Page;

beforeAll(async () => {
  phone = await openPhoneInUse({ watch: watchTabs });
  page = phone.page;
  for (let friend = 0; friend < FRIENDS; friend += 1) {
    const sara = await friendOf(page, `Sara${friend}`);
    await shareStatus(sara, { kind: 'text', content: 'Good morning' });
  }
  await editDatabase(page, (database) => {
    addTasks(database, { open: 40, done: 400 });
    addCalls(database, 400);
  });
}, 300_000);

afterAll(() => phone?.close());

async function start(address: string, shown: Locator): Promise<void> {
  await page.goto('about:blank');
  await page.goto(address);
  await shown.waitFor();
}

/** As a finger does it: a tester's own tap makes the page work as well. */
async function timeOfTap(target: Locator): Promise<number> {
  const box = await target.boundingBox();
  if (!box) throw new Error('Nothing to tap');
  await phone.slowDown();
  const point = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  const touch = (type: 'touchStart' | 'touchEnd', touchPoints = [point]) =>
    phone.devtools.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart');
  await pause(60);
  await touch('touchEnd', []);
  const time = await page.evaluate(() => filled);
  await phone.speedUp();
  return time;
}

test('each tab stands at once when it is first opened', async () => {
  const bare: number[] = [];
  const own = new Map(TABS.map((tab) => [tab, [] as number[]]));
  // In turns, so that the machine is as busy for all.
  for (let turn = 0; turn < TURNS; turn += 1)
    for (const [tab, times] of own) {
      const button = page.getByTestId('bare-button');
      await start(`${phone.bareUrl}#chat`, button);
      await pause(1_000);
      bare.push(await timeOfTap(button));
      const home = new URL('/', phone.bareUrl).href;
      await start(home, page.getByTestId('chat-row').first());
      await pause(START_MS);
      times.push(await timeOfTap(page.getByRole('tab', { name: tab })));
    }
  console.info(`14 bare rows: ${middleOf(bare)} ms`);
  for (const [tab, times] of own)
    within(`${tab} / bare rows`, middleOf(times) / middleOf(bare), 3);
});
