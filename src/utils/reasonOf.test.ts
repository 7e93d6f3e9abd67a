import { expect, test } from 'vitest';

import { SqlError } from '../platform/sqlError';
import { reasonOf } from './reasonOf';

const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch (error) {
    return error;
  }
};

test.each([
  [new Error('Only admins can do this.'), 'Only admins can do this.'],
  [
    new Error('There is no room.', {
      cause: new SqlError('database or disk is full'),
    }),
    'There is no room.',
  ],
  [new SqlError('database or disk is full'), 'Try again.'],
  [new TypeError('Failed to fetch'), 'Try again.'],
  [parsed('<html>'), 'Try again.'],
  [new Error(), 'Try again.'],
  [{ message: 'not an error' }, 'Try again.'],
])('people read what was written for them: %s', (error, words) => {
  expect(reasonOf(error, 'Try again.')).toBe(words);
});
