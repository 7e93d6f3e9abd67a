import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { noteChatOpens, noteChatStands } from '../../../services/chatOpening';
import { afterOpening } from './afterOpening';

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('what a chat needs besides its messages waits for them on a slow phone', async () => {
  const done: string[] = [];
  const open = (name: string) =>
    afterOpening(() => {
      done.push(`${name} begins`);
      return () => done.push(`${name} ends`);
    });
  noteChatOpens();
  const [leave, leaveEarly] = [open('presence'), open('catch-up')];
  await pass(600);
  expect(done).toEqual([]);

  leaveEarly();
  noteChatStands();
  await pass(200);
  expect(done).toEqual(['presence begins']);
  leave();
  expect(done).toEqual(['presence begins', 'presence ends']);
});
