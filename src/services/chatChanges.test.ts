import { afterEach, expect, test, vi } from 'vitest';

import { chatsChanged, followChat } from './chatChanges';

afterEach(() => vi.useRealTimers());

test('who follows a chat hears of its first change at once, and never misses the last', () => {
  vi.useFakeTimers();
  let state = 0;
  const seen: number[] = [];
  const stop = followChat('chat', () => seen.push(state));
  for (; state < 40; state += 1) {
    chatsChanged(['other', 'chat']);
    vi.advanceTimersByTime(20);
  }
  expect(seen[0]).toBe(0);
  expect(seen.length).toBeLessThan(12);
  chatsChanged(['chat']);
  vi.advanceTimersByTime(1_000);
  expect(seen.at(-1)).toBe(40);

  chatsChanged(['chat']);
  chatsChanged(['chat']);
  const calls = seen.length;
  stop();
  vi.advanceTimersByTime(1_000);
  expect(seen).toHaveLength(calls);
});
