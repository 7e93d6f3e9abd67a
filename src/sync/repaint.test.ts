import { expect, test } from 'vitest';

import type { Message } from '../database/records';
import { mergeRepaint, repaintLimit } from './repaint';

test.each([
  [25, 40],
  [41, 80],
  [390, 400],
  [1_000, 400],
])('with %i shown a reload reads %i', (shown, limit) => {
  expect(repaintLimit(shown, 40)).toBe(limit);
});

/** "b5": the message b of second 5. "x!": waits to be sent. */
const parse = (text: string) =>
  text.split(' ').map((item) => {
    const waits = item.endsWith('!');
    return {
      id: waits ? item[0] : `server-${item[0]}`,
      clientMessageId: item[0],
      createdAt: item.slice(1),
      syncStatus: waits ? 'sending' : 'sent',
    } as Message;
  });

test.each([
  ['older ones stay', 'e5 d4 c3 b2 a1', 'f6 e5 d4', 'f e d c b a', true],
  ['of one time, too', 'd4 c4 b4 a4', 'e5 d4 c4', 'e d c b a', true],
  ['deleted ones go', 'e5 d4 c3 b2', 'e5 c3 b2', 'e c b', false],
  ['what was sent moves to its place', 'x! c3 b2', 'x5 c3 b2', 'x c b', false],
  ['none is left out', 'c3 b2 a1', 'h8 g7 f6', 'h g f', false],
  ['a short answer is the whole chat', 'c3 b2 a1', 'c3 b2', 'c b', false],
])('%s', (_, shown, fresh, expected, keptOlder) => {
  const merged = mergeRepaint(parse(shown), parse(fresh), 3);
  const names = merged.messages.map(({ clientMessageId }) => clientMessageId);
  expect(names.join(' ')).toBe(expected);
  expect(merged.keptOlder).toBe(keptOlder);
});
