import { expect, test } from 'vitest';

import { readRecoveryKey } from './recoveryKey';

const KEY = 'OVU-12AB-34CD-56EF-7890-ABCD';

test.each([
  [` ${KEY.toLowerCase()} `, KEY],
  ['12ab 34cd 56ef 7890 abcd', KEY],
  ['OVU–١٢AB–٣٤CD–٥٦EF–٧٨٩٠–ABCD', KEY],
  // The server has the last word on everything else.
  [' ovu-12ab ', 'OVU-12AB'],
])('"%s" is read as %s', (typed, key) => {
  expect(readRecoveryKey(typed)).toBe(key);
});
