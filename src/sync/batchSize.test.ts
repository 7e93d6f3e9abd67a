import { expect, test } from 'vitest';

import { nextBatchSize } from './batchSize';

test.each([
  ['a good line', 400, 200, 400],
  ['no line at all', 400, 0, 400],
  ['ran into the time limit', 400, 45_000, 89],
  ['and again', 89, 45_000, 20],
  ['never none', 20, 45_000, 20],
  ['a line that gets better', 20, 1_000, 200],
])('%s', (_line, rows, tookMs, next) => {
  expect(nextBatchSize(rows, tookMs)).toBe(next);
});
