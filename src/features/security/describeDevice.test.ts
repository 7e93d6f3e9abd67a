import { expect, test } from 'vitest';

import { sinceActive } from './describeDevice';

const MINUTE = 60_000;

test.each([
  [-5 * MINUTE, 'Active now'],
  [MINUTE - 1, 'Active now'],
  [60 * MINUTE - 1, '59m ago'],
  [60 * MINUTE, '1h ago'],
  [24 * 60 * MINUTE - 1, '23h ago'],
  [24 * 60 * MINUTE, '1d ago'],
])('a device that was used %i ms ago says "%s"', (age, says) => {
  const now = Date.parse('2026-12-24T12:00:00Z');
  expect(sinceActive(new Date(now - age).toISOString(), now)).toBe(says);
});
