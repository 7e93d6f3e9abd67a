import { expect, test } from 'vitest';

import { sameData } from './sameData';

const circle: Record<string, unknown> = {};
circle.self = circle;

test.each([
  [{ a: [1, { b: null }] }, { a: [1, { b: null }] }, true],
  [{ a: 1, b: 2 }, { b: 2, a: 1 }, false],
  [{ a: 1, b: undefined }, { a: 1 }, true],
  [{ at: new Date(5) }, { at: new Date(6) }, false],
  [new Map([['a', new Set([1])]]), new Map([['a', new Set([1])]]), true],
  [new Map([['a', new Set([1])]]), new Map([['a', new Set([2])]]), false],
  [circle, { ...circle }, false],
  [circle, circle, true],
])('%o and %o', (a, b, same) => {
  expect(sameData(a, b)).toBe(same);
});
