import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { setAppVisibility } from '../platform/appState.node';
import { noteChatOpens, noteChatStands, untilChatStands } from './chatOpening';

/** Longer than anything waits. Other timers may repeat for ever. */
const pass = () => vi.advanceTimersByTimeAsync(2_000);

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(async () => {
  await pass();
  vi.useRealTimers();
  setAppVisibility('active');
});

/** How long a step of the start waits that is due now. */
async function waitOf(during: () => void = () => undefined): Promise<number> {
  const since = performance.now();
  const waited = untilChatStands().then(() => performance.now() - since);
  during();
  await pass();
  return waited;
}

test('the rest of the start waits for a chat that opens, and for no other reason', async () => {
  expect(await waitOf()).toBe(0);

  noteChatOpens();
  const wait = waitOf(() => setTimeout(noteChatStands, 200));
  expect(await wait).toBeGreaterThan(200);
  expect(await wait).toBeLessThan(300);
  expect(await waitOf()).toBe(0);
});

test.each([
  ['never stands', () => undefined, 1_600],
  ['gives way to another one', noteChatOpens, 10],
])('nothing is held up for a chat that %s', async (_, meanwhile, longest) => {
  noteChatOpens();
  expect(await waitOf(meanwhile)).toBeLessThan(longest);
});

test('nothing is held up once the application is left, where no timer runs', async () => {
  noteChatOpens();
  const waited = untilChatStands();
  setAppVisibility('background');
  await waited;
});
