/*
 * Measures how long a push takes from its arrival in the page to the notification with its text.
 * The wrapped EventSource notes in the page when a message came, the wrapped showNotification
 * notes in the worker when showing it was done, and the test subtracts one from the other.
 */
import { test, vi } from 'vitest';

import { middleOf, within } from '../../test/measure';
import { patience } from '../../test/patience.mts';
import { openPhoneInUse } from '../phoneInUse';
import { write } from '../talk';
import { setHidden } from './tray';

const MESSAGES = 15;

declare global {
  /** When the last push came. */
  var pushedAt: number;
  /** In the worker, by text: when the notification that says it was shown. */
  var toldAt: Record<string, number>;
}

/** Runs in the page before the application. */
function watchPushes(): void {
  globalThis.EventSource = class extends EventSource {
    constructor(address: string | URL) {
      super(address);
      // Added while the source is built, so it runs before the listeners of the application and
      // their work is part of the measured time.
      this.addEventListener('message', () => {
        globalThis.pushedAt = Date.now();
      });
    }
  };
}

/** Runs in the worker that shows them. */
function watchShown(): void {
  globalThis.toldAt = {};
  const { prototype } = ServiceWorkerRegistration;
  const show = prototype.showNotification;
  prototype.showNotification = async function (title, options) {
    await show.call(this, title, options);
    toldAt[options?.body ?? ''] = Date.now();
  };
}

test('a push soon becomes a notification that says the text', async () => {
  const { page, friend, slowDown, close } = await openPhoneInUse({
    watch: watchPushes,
    withFriend: 10_000,
  });
  const [worker] = page.context().serviceWorkers();
  if (!worker) throw new Error('Nothing shows notifications');
  await worker.evaluate(watchShown);
  await setHidden(page, true);
  await slowDown();
  const times: number[] = [];
  for (let count = 0; count < MESSAGES; count += 1) {
    // Each text must differ, since toldAt is keyed by it: 15 minutes in the first round, 1 in the
    // last. A repeated one would find an earlier time at once.
    const text = `The boat leaves in ${MESSAGES - count} minutes`;
    await write(friend, text);
    const shown = await vi.waitUntil(
      () => worker.evaluate((said) => toldAt[said], text),
      patience.expect.poll,
    );
    times.push(shown - (await page.evaluate(() => pushedAt)));
  }
  close();
  within('push to its text in a notification', middleOf(times), 150, 'ms');
});
