import { expect, test } from 'vitest';

import { readTypedTime, typedTime } from './typedTime';

const evening = new Date(2026, 9, 5, 18, 30);

test.each([
  ['2026-10-05T18:30', evening],
  [' 2026-10-5 18:30 ', evening],
  ['٢٠٢٦-١٠-٠٥ ١٨:٣٠', evening],
  ['۲۰۲۶-۱۰-۰۵T۱۸:۳۰', evening],
  ['2026-10-05T18:30+0200', new Date(Date.UTC(2026, 9, 5, 16, 30))],
  ['2028-02-29T00:00Z', new Date(Date.UTC(2028, 1, 29))],
  ['2026-02-29T12:00', null],
  ['2026-04-31T12:00', null],
  ['2026-10-05T24:00', null],
  ['2026-10-05T18:60', null],
  ['05.10.2026', null],
  ['2026-10-05', null],
  ['tomorrow', null],
])('%s is read as what it says, or not at all', (typed, time) => {
  expect(readTypedTime(typed)).toEqual(time);
});

test('a time is written as it is read', () => {
  expect(typedTime(evening)).toBe('2026-10-05T18:30');
});
