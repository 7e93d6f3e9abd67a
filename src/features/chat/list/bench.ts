import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';

import { missingFrames } from '../../../../e2e/frames';
import { manyWriters } from '../../../../e2e/manyWriters';
import {
  openPhoneInUse,
  pause,
  type PhoneInUse,
} from '../../../../e2e/phoneInUse';
import { write } from '../../../../e2e/talk';
import { atLeast, middleOf, within } from '../../../../test/measure';
import { patience } from '../../../../test/patience.mts';

const WRITERS = 50;
const MESSAGES_A_SECOND = 50;
const WATCHED_MS = 15_000;
const TURNS = 3;
const USUAL_PHONE = { width: 390, height: 800 };

/** Points a second: as quick as a finger throws a list. */
const FLING = 8_000;

type Fiber = {
  flags: number;
  alternate: Fiber | null;
  child: Fiber | null;
  sibling: Fiber | null;
  memoizedProps: { chat?: { title: string }; onOpen?: object } | null;
};

declare global {
  var listMeasures: {
    firstRowAt: number;
    /** Counting takes time itself. */
    isCounting: boolean;
    /** Titles of the chats whose rows were drawn anew. */
    redrawn: string[];
    /** For each frame of scrolling, which part of the list's height showed chats. */
    covered: number[];
  };
}

/** Runs in the page before the application: watches what it draws. */
function watchList(): void {
  const measures: typeof listMeasures = {
    firstRowAt: 0,
    isCounting: true,
    redrawn: [],
    covered: [],
  };
  globalThis.listMeasures = measures;

  /** React marks what did work, and leaves untouched branches as they were. */
  const DID_WORK = 1;
  function visit({ alternate, memoizedProps, flags, child }: Fiber): void {
    const chat = memoizedProps?.onOpen && memoizedProps.chat;
    if (alternate && chat && flags & DID_WORK)
      measures.redrawn.push(chat.title);
    if (alternate?.child === child) return;
    for (let next = child; next; next = next.sibling) visit(next);
  }
  Reflect.set(globalThis, '__REACT_DEVTOOLS_GLOBAL_HOOK__', {
    supportsFiber: true,
    inject: () => 1,
    onCommitFiberUnmount: () => undefined,
    onPostCommitFiberRoot: () => undefined,
    onCommitFiberRoot: (_: number, root: { current: Fiber }) => {
      if (measures.isCounting) visit(root.current);
    },
  });

  function look(): void {
    if (!measures.isCounting) return;
    const rows = [...document.querySelectorAll('[data-testid=chat-row]')];
    if (rows.length > 0) measures.firstRowAt ||= performance.now();
    const list = rows[0]?.closest('[data-testid=chat-list]');
    const view = list?.getBoundingClientRect();
    // Above the first chats stands something else.
    const isScrolled = view && list && list.scrollTop > view.height;
    if (isScrolled) {
      const heights = rows.map((row) => {
        const { top, bottom } = row.getBoundingClientRect();
        return Math.min(bottom, view.bottom) - Math.max(top, view.top);
      });
      const seen = heights.filter((height) => height > 0);
      const covered = seen.reduce((sum, height) => sum + height, 0);
      measures.covered.push(covered / view.height);
    }
    requestAnimationFrame(look);
  }
  requestAnimationFrame(look);
}

/** Runs in the page: the number of each chat's newest message in the tray. */
async function newestTold(): Promise<number[]> {
  const worker = await navigator.serviceWorker.ready;
  const newest = new Map<string, number>();
  for (const { data, body } of await worker.getNotifications()) {
    const [, number] = /^Message (\d+)$/.exec(body) ?? [];
    const { conversationId } = data.shown.request.content.data;
    const known = newest.get(conversationId) ?? 0;
    if (number) newest.set(conversationId, Math.max(known, Number(number)));
  }
  return [...newest.values()].sort((one, other) => one - other);
}

let phone: PhoneInUse;
let page: Page;

beforeAll(async () => {
  phone = await openPhoneInUse({ watch: watchList });
  page = phone.page;
  await phone.slowDown();
}, 300_000);

afterAll(() => phone?.close());

test('the first rows stand as soon as the account is ready', async () => {
  const home = page.url();
  const open = async () => {
    await page.goto('about:blank');
    await pause(1_500);
    const ready = page.waitForEvent('console', {
      predicate: (line) => line.text().includes('boot:ready'),
    });
    await page.goto(home);
    const [, readyAt] = /t=(\d+)ms/.exec((await ready).text()) ?? [];
    await page.getByTestId('chat-row').first().waitFor();
    const shownAt = await page.evaluate(() => listMeasures.firstRowAt);
    return shownAt - Number(readyAt);
  };
  const times = [await open(), await open(), await open()];
  within('account ready to first rows', middleOf(times), 600, 'ms');
});

test('a quick finger sees no gap', async () => {
  for (const yDistance of [-24_000, 20_000]) {
    await page.evaluate(() => void (listMeasures.covered = []));
    await phone.devtools.send('Input.synthesizeScrollGesture', {
      x: 180,
      y: 400,
      yDistance,
      speed: FLING,
      // A touch made this way moves nothing.
      gestureSourceType: 'mouse',
      preventFling: true,
    });
    const covered = await page.evaluate(() => listMeasures.covered);
    expect(covered.length).toBeGreaterThan(10);
    const gaps = covered.filter((part) => part < 0.9).length;
    within(`frames with a gap, of ${covered.length}`, gaps, 0, 'frames');
  }
});

test('a message draws the row of its chat and no other', async () => {
  await page.evaluate(() => {
    const list = document.querySelector('[data-testid=chat-list]');
    list?.scrollTo(0, 0);
  });
  // The chat that is drawn ahead has them, too.
  const inList = (text: string) =>
    page.getByTestId('chat-row').getByText(text, { exact: true });
  await write(phone.friend, 'One');
  await inList('One').waitFor();
  await pause(3_000);
  await page.evaluate(() => void (listMeasures.redrawn = []));
  await write(phone.friend, 'Two');
  await inList('Two').waitFor();
  await pause(3_000);
  const redrawn = await page.evaluate(() => listMeasures.redrawn);
  expect(new Set(redrawn)).toEqual(new Set(['Omar Nasser']));
  within('times that its row was drawn', redrawn.length, 3, 'times');
});

test('the list stays smooth while many write', async () => {
  await page.setViewportSize(USUAL_PHONE);
  const writers = await manyWriters(page, WRITERS);
  await page.evaluate(() => {
    document.querySelector('[data-testid=chat-list]')?.scrollTo(0, 0);
    listMeasures.isCounting = false;
  });
  await pause(10_000);
  const missing = async () =>
    (await page.evaluate(missingFrames, WATCHED_MS)) * 100;
  const idle: number[] = [];
  const busy: number[] = [];
  const rates: number[] = [];
  for (let turn = 0; turn < TURNS; turn += 1) {
    idle.push(await missing());
    const stop = writers.start(MESSAGES_A_SECOND);
    await pause(2_000);
    busy.push(await missing());
    rates.push(await stop());
    await pause(3_000);
  }
  within('frames dropped when nothing comes', middleOf(idle), 2, '%');
  const name = `… while ${MESSAGES_A_SECOND} messages a second come in`;
  within(name, middleOf(busy), 5, '%');
  const least = MESSAGES_A_SECOND * 0.95;
  atLeast('messages a second', middleOf(rates), least, '');
  // The newest text of each chat comes into the tray.
  await expect
    .poll(async () => {
      const newest = await page.evaluate(newestTold);
      return newest.length === WRITERS && newest.at(-1)! - newest[0]!;
    }, patience.expect.poll)
    .toBe(WRITERS - 1);
});
