import { expect, test } from 'vitest';

import { sanitizeFileName } from './fileNames';
import { formatBytes, formatDuration } from './formats';

test.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [10 * 1024, '10 KB'],
  [1.5 * 1024 ** 2, '1.5 MB'],
  [1024 ** 3, '1.0 GB'],
  [2048 * 1024 ** 3, '2048 GB'],
])('%d bytes read as %s', (count, text) => {
  expect(formatBytes(count)).toBe(text);
});

test.each([
  [7_000, '0:07'],
  [59_999, '0:59'],
  [60_000, '1:00'],
  [3_665_000, '61:05'],
])('%d ms read as %s', (milliseconds, text) => {
  expect(formatDuration(milliseconds)).toBe(text);
});

const long = 'x'.repeat(300);

test.each([
  ['a/b\\c.txt', 'a_b_c.txt'],
  ['holiday\u202egpj.exe', 'holidaygpj.exe'],
  [' \u200f\u0007\ufeff ', null],
  ['\u200e..', null],
  ['تقرير 2026.pdf', 'تقرير 2026.pdf'],
  [`${long}.pdf`, `${'x'.repeat(251)}.pdf`],
  [long, 'x'.repeat(255)],
])('the file name %j is kept as %j', (name, kept) => {
  expect(sanitizeFileName(name)).toBe(kept);
});
