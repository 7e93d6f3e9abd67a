import type { Page } from 'playwright-core';
import { test } from 'vitest';

import { middleOf, within } from '../../test/measure';
import { slowDown } from '../phone';
import { pause } from '../phoneInUse';
import { serveBuild } from '../serveBuild';
import { button } from '../talk';
import { openBarePages } from './barePages';
import { openBareRoom } from './bareRoom';
import {
  answer,
  callByVoice,
  getsMore,
  openGroup,
  twoCallers,
} from './callers';

const CALLS = 5;
const PERIODS = 7;
const PERIOD_S = 4;

/** Runs in the page: notes when a button was pressed and when it began to ring. */
function watchCalls(): void {
  globalThis.times = { tapped: 0, rang: 0 };
  addEventListener('click', () => (times.tapped = Date.now()), true);
  const { prototype } = HTMLMediaElement;
  const play = prototype.play;
  prototype.play = function () {
    times.rang ||= Date.now();
    return play.call(this);
  };
}

/** Since when the other person's voice comes in: 50 packets a second. */
const heardSince = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    for (;;) {
      const reports = await globalThis.connections.at(-1)?.getStats();
      for (const report of (reports ?? new Map()).values()) {
        const { type, kind, timestamp, packetsReceived } = report;
        if (type === 'inbound-rtp' && kind === 'audio' && packetsReceived > 25)
          return timestamp - packetsReceived * 20;
      }
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
  });

type Steps = {
  caller: Page;
  callee: Page;
  call: () => Promise<unknown>;
  accept: () => Promise<unknown>;
  end: () => Promise<unknown>;
};

/** From the tap to the ring, and from "Accept" until both hear each other. */
async function timeCall({ caller, callee, call, accept, end }: Steps) {
  const timesOf = (page: Page) => page.evaluate(() => times);
  await callee.evaluate(() => (times.rang = 0));
  await call();
  await callee.waitForFunction(() => times.rang > 0);
  const ring = (await timesOf(callee)).rang - (await timesOf(caller)).tapped;

  // Nobody answers before they have looked who calls.
  await pause(1_500);
  await accept();
  const heard = await Promise.all([caller, callee].map(heardSince));
  const sound = Math.max(...heard) - (await timesOf(callee)).tapped;
  await end();
  return { ring, sound };
}

test('a call rings and is heard almost as soon as between bare pages', async () => {
  const { url, close } = await serveBuild();
  const { amal, omar } = await twoCallers({ address: url });
  for (const page of [amal, omar]) await page.evaluate(watchCalls);
  const { caller, callee, chat } = await openBarePages(url);

  const bare: Steps = {
    caller,
    callee,
    call: () => caller.evaluate((id) => globalThis.call(id), chat),
    accept: () => callee.evaluate(() => globalThis.accept()),
    async end() {
      for (const page of [caller, callee])
        await page.evaluate(() => globalThis.hangUp());
      await pause(1_500);
    },
  };
  const ours: Steps = {
    caller: amal,
    callee: omar,
    call: () => callByVoice(amal),
    accept: () => button(omar, 'Accept').click(),
    async end() {
      await amal.getByTestId('call-end').click();
      for (const page of [amal, omar])
        await page.getByTestId('call-end').waitFor({ state: 'hidden' });
      await pause(1_500);
    },
  };
  const runs: {
    ours: Awaited<ReturnType<typeof timeCall>>;
    bare: (typeof runs)[number]['ours'];
  }[] = [];
  for (let count = 0; count < CALLS; count += 1)
    runs.push({ bare: await timeCall(bare), ours: await timeCall(ours) });
  close();
  for (const [name, step] of [
    ['tap to ring', 'ring'],
    ['"Accept" to sound', 'sound'],
  ] as const) {
    const own = middleOf(runs.map((run) => run.ours[step]));
    const other = middleOf(runs.map((run) => run.bare[step]));
    console.info(`${name}: ${own} ms, between bare pages ${other} ms`);
    within(name, own / other, 1.5);
  }
});

/** When the person's own picture and the other's both move. */
const movedAt = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const moves = (picture: HTMLVideoElement) =>
      picture.getVideoPlaybackQuality().totalVideoFrames > 1;
    for (;;) {
      const pictures = [...document.querySelectorAll('video')];
      if (pictures.filter(moves).length === 2) return Date.now();
      await new Promise((resolve) => setTimeout(resolve, 10));
    }
  });

type Room = {
  first: Page;
  second: Page;
  open: () => Promise<unknown>;
  join: () => Promise<unknown>;
  leave: () => Promise<unknown>;
};

/** From joining a call with one other person until both pictures move. */
async function timeJoining({ first, second, open, join, leave }: Room) {
  await open();
  await pause(1_500);
  await join();
  const moved = await Promise.all([first, second].map(movedAt));
  const time = Math.max(...moved) - (await second.evaluate(() => times.tapped));
  await leave();
  await pause(1_500);
  return time;
}

test('pictures move in a group call almost as soon as between bare pages', async () => {
  const { url, close } = await serveBuild();
  const { amal, omar } = await twoCallers({ address: url });
  await amal.goto(url);
  await openGroup(amal, omar);
  await omar.evaluate(watchCalls);
  const { first, second, room } = await openBareRoom(url);

  const bare: Room = {
    first,
    second,
    open: () => first.evaluate((id) => globalThis.join(id), room),
    join: () => second.evaluate((id) => globalThis.join(id), room),
    leave: () =>
      Promise.all([first, second].map((page) => page.evaluate(() => leave()))),
  };
  const ours: Room = {
    first: amal,
    second: omar,
    async open() {
      await button(amal, 'Start a group video call').click();
      await omar.getByTestId('room-invite-accept').waitFor();
    },
    join: () => omar.getByTestId('room-invite-accept').click(),
    async leave() {
      for (const page of [amal, omar]) {
        await button(page, 'End call').click();
        await button(page, 'End call').waitFor({ state: 'detached' });
      }
    },
  };
  const runs: { ours: number; bare: number }[] = [];
  for (let count = 0; count < CALLS; count += 1)
    runs.push({ bare: await timeJoining(bare), ours: await timeJoining(ours) });
  close();
  const own = middleOf(runs.map((run) => run.ours));
  const other = middleOf(runs.map((run) => run.bare));
  console.info(`joining: ${own} ms, between bare pages ${other} ms`);
  within('joining to pictures', own / other, 1.5);
});

/** Of each second, how much the page works, in milliseconds. */
async function busyTime(page: Page): Promise<number> {
  const browser = await page.context().newCDPSession(page);
  await browser.send('Performance.enable');
  async function worked() {
    const { metrics } = await browser.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? NaN;
  }
  const times: number[] = [];
  for (let count = 0; count < PERIODS; count += 1) {
    const before = await worked();
    await pause(1_000 * PERIOD_S);
    times.push((1_000 * ((await worked()) - before)) / PERIOD_S);
  }
  return middleOf(times);
}

test('a voice call leaves a slow phone its rest', async () => {
  const { url, close } = await serveBuild();
  const { amal, omar } = await twoCallers({ address: url });
  await callByVoice(amal);
  await answer(omar);
  await getsMore(amal, 'sound');
  await slowDown(amal);
  const busy = await busyTime(amal);
  close();
  within('a second of a voice call', busy, 200, 'ms');
});
