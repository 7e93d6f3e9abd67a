import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { useCallStore } from '../callStore';
import { LinkKeeper } from './linkKeeper';

let state: RTCPeerConnectionState;
let restarts: number[];
let droppedAt: number | null;
let link: LinkKeeper;

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  useCallStore.getState().reset();
  state = 'new';
  restarts = [];
  droppedAt = null;
  link = new LinkKeeper({
    state: () => state,
    restart: () => restarts.push(Date.now()),
    onLost: () => undefined,
    onDropped: () => (droppedAt = Date.now()),
  });
  link.begin();
});
afterEach(() => vi.useRealTimers());

function become(next: RTCPeerConnectionState) {
  state = next;
  if (next === 'connected') link.connected();
  else link.lost({ forGood: next === 'failed' });
}

test('a link that comes back by itself is left alone', () => {
  become('connected');
  become('disconnected');
  expect(useCallStore.getState().isReconnecting).toBe(true);
  vi.advanceTimersByTime(1_900);
  become('connected');
  vi.advanceTimersByTime(60_000);
  expect(restarts).toEqual([]);
  expect(droppedAt).toBe(null);
  expect(useCallStore.getState().isReconnecting).toBe(false);
});

test('a lost link is looked for again and again, and given up after 30 s', () => {
  become('connected');
  become('disconnected');
  vi.advanceTimersByTime(3_000);
  // Comes too soon after the last try, and must not end them.
  become('failed');
  vi.advanceTimersByTime(26_999);
  expect(restarts).toEqual([2_000, 5_000, 13_000, 21_000, 29_000]);
  expect(droppedAt).toBe(null);
  vi.advanceTimersByTime(1);
  expect(droppedAt).toBe(30_000);
});

test('one that never was is looked for, too, but not called lost', () => {
  become('failed');
  vi.advanceTimersByTime(40_000);
  expect(restarts.length).toBeGreaterThan(3);
  expect(droppedAt).toBe(null);
  expect(useCallStore.getState().isReconnecting).toBe(false);
});
