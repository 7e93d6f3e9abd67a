import { expect, test } from 'vitest';

import { isWhole, moveEdge, type Edge } from './trimWindow';

const MINUTE = 60_000;

test.each<[Edge, number, { start: number; end: number }]>([
  ['start', 12_000, { start: 12_000, end: 40_000 }],
  ['start', 90_000, { start: 39_000, end: 40_000 }],
  ['start', -5_000, { start: 0, end: 40_000 }],
  ['end', 2_000, { start: 10_000, end: 11_000 }],
  ['end', 90_000, { start: 10_000, end: MINUTE }],
])('the %s moved to %i ms leaves %o', (edge, to, left) => {
  const window = { start: 10_000, end: 40_000 };
  expect(moveEdge(window, edge, to, MINUTE)).toEqual(left);
});

test('a handle that only trembled cuts nothing', () => {
  expect(isWhole({ start: 0, end: 59_960 }, MINUTE)).toBe(true);
  expect(isWhole({ start: 0, end: 59_900 }, MINUTE)).toBe(false);
  expect(isWhole({ start: 1, end: MINUTE }, MINUTE)).toBe(false);
});
