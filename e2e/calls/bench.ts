import type { Page } from 'playwright-core';
import { test } from 'vitest';

import { middleOf, within } from '../../test/measure';
import { pause } from '../phoneInUse';
import { slowDown } from '../phone';
import { serveBuild } from '../serveBuild';
import { button } from '../talk';
import { openBarePages } from './barePages';
import { answer, callByVoice, getsMore, twoCallers } from './callers';

const CALLS = 7;
const PERIODS = 7;
const PERIOD_S = 4;

/** Runs in the page: notes when a button was pressed and when a call came or connected. */
function watchCalls(): void {
  globalThis.times = { tapped: 0, rang: 0, connected: 0 };
  addEventListener('click', () => (times.tapped = Date.now()), true);
  const look = () => {
    const isThere = document.querySelector('[aria-label="Accept"]');
    if (!isThere) times.rang = 0;
    else times.rang ||= Date.now();
  };
  new MutationObserver(look).observe(document.body, {
    childList: true,
    subtree: true,
  });
  const Connection = RTCPeerConnection;
  globalThis.RTCPeerConnection = class extends Connection {
    constructor(settings?: RTCConfiguration) {
      super(settings);
      this.addEventListener('connectionstatechange', () => {
        if (this.connectionState === 'connected') times.connected = Date.now();
      });
    }
  };
}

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

  for (const page of [caller, callee])
    await page.evaluate(() => (times.connected = 0));
  await accept();
  for (const page of [caller, callee])
    await page.waitForFunction(() => times.connected > 0);
  const { tapped, connected } = await timesOf(callee);
  const sound = Math.max(connected, (await timesOf(caller)).connected) - tapped;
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
    end: () => pause(500),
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
