import { test } from 'vitest';

import { middleOf, within } from '../../test/measure';
import { openPhoneInUse } from '../phoneInUse';
import { write } from '../talk';
import { setHidden } from './tray';

const MESSAGES = 15;

declare global {
  /** By text: the time from its push to the notification that says it. */
  var delays: Record<string, number>;
}

/** Runs in the page before the application. */
function watchPushes(): void {
  let pushedAt = 0;
  globalThis.delays = {};
  globalThis.EventSource = class extends EventSource {
    constructor(address: string | URL) {
      super(address);
      this.addEventListener('message', () => (pushedAt = performance.now()));
    }
  };
  const { prototype } = ServiceWorkerRegistration;
  const show = prototype.showNotification;
  prototype.showNotification = async function (title, options) {
    await show.call(this, title, options);
    delays[options?.body ?? ''] = performance.now() - pushedAt;
  };
}

test('a push soon becomes a notification that says the text', async () => {
  const { page, friend, slowDown, close } = await openPhoneInUse({
    watch: watchPushes,
    withFriend: 10_000,
  });
  await setHidden(page, true);
  await slowDown();
  const times: number[] = [];
  for (let count = 0; count < MESSAGES; count += 1) {
    const text = `The boat leaves in ${MESSAGES - count} minutes`;
    await write(friend, text);
    const delay = await page.waitForFunction((said) => delays[said], text);
    times.push((await delay.jsonValue()) ?? 0);
  }
  close();
  within('push to its text in a notification', middleOf(times), 150, 'ms');
});
