import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { middleOf, within } from '../../test/measure';
import { openPhoneInUse, pause } from '../phoneInUse';
import { lockWith } from './pin';

const STARTS = 7;
const PIN = '1234';
/** Somebody who thinks of the next digit. */
const BETWEEN_KEYS_MS = 250;

declare global {
  /** When each could first be seen, in milliseconds since the start. */
  var seenAt: { pad?: number; chats?: number };
  var lastKeyAt: number;
}

/** Runs in the page before the application. */
function watchScreen(): void {
  globalThis.seenAt = {};
  addEventListener(
    'keydown',
    () => (globalThis.lastKeyAt = performance.now()),
    {
      capture: true,
    },
  );
  const isOnTop = (selector: string) => {
    const element = document.querySelector(selector);
    if (!element?.checkVisibility()) return false;
    const { x, y, width, height } = element.getBoundingClientRect();
    const top = document.elementFromPoint(x + width / 2, y + height / 2);
    return element.contains(top);
  };
  const look = () => {
    const pad = isOnTop('[data-testid=pin-key-5]');
    const chats = isOnTop('[data-testid=chat-row]');
    // The next frame begins when this one can be seen.
    requestAnimationFrame((now) => {
      if (pad) seenAt.pad ??= now;
      if (chats) seenAt.chats ??= now;
      look();
    });
  };
  look();
}

const whenSeen = async (page: Page, what: 'pad' | 'chats'): Promise<number> => {
  const time = await page.waitForFunction((name) => seenAt[name], what);
  return (await time.jsonValue()) ?? 0;
};

test('the lock is there before the chats, and they are there after it', async () => {
  const { page, slowDown, close } = await openPhoneInUse({
    watch: watchScreen,
  });
  const list = new URL('/chats', page.url()).href;

  /** What the settings change. */
  const setLock = (isOn: boolean) =>
    page.evaluate(
      (flag) =>
        localStorage.setItem('secure:ovu_wendral_app_lock_enabled', flag),
      String(isOn),
    );
  async function start(what: 'pad' | 'chats'): Promise<number> {
    await setLock(what === 'pad');
    await page.goto(list);
    return whenSeen(page, what);
  }

  await lockWith(page, PIN);
  await slowDown();
  const ratios: number[] = [];
  // In turns, so that what else the machine does weighs on both.
  for (let count = 0; count < STARTS; count += 1)
    ratios.push((await start('pad')) / (await start('chats')));

  const opening: number[] = [];
  for (let count = 0; count < STARTS; count += 1) {
    await start('pad');
    expect(await page.evaluate(() => seenAt.chats)).toBeUndefined();
    for (const digit of PIN) {
      await pause(BETWEEN_KEYS_MS);
      await page.keyboard.press(digit);
    }
    const chats = await whenSeen(page, 'chats');
    opening.push(chats - (await page.evaluate(() => lastKeyAt)));
  }
  close();
  within('start to the PIN pad / to the chats without it', middleOf(ratios), 1);
  within('last digit to the chats', middleOf(opening), 100, 'ms');
});
