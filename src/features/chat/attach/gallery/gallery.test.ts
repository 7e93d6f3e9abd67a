import { expect, test } from 'vitest';

import { cellSize, clockOf, galleryColumns } from './grid';
import { mimeFor } from './libraryItems';
import { versionAtLeast } from './photoAccess';

test.each([
  ['1.2', '1.2.0', true],
  ['1.1.10', '1.1.6', true],
  ['2.0.0', '1.2.1', true],
  ['1.2.0', '1.2.1', false],
  // "1-beta" is no number.
  ['1.2.1-beta', '1.2.1', false],
  ['0', '1.1.6', false],
])('version %s reaches %s: %s', (version, minimum, reaches) => {
  expect(versionAtLeast(version, minimum)).toBe(reaches);
});

test.each([
  [360, 4, 88],
  [411, 4, 101],
  [612, 6, 100],
  [950, 8, 117],
])('%d points hold %d columns of %d', (width, columns, size) => {
  expect([galleryColumns(width), cellSize(width)]).toEqual([columns, size]);
});

test.each([
  [0, '0:00'],
  [59.5, '1:00'],
  [3725, '62:05'],
  [-3, '0:00'],
])('a video of %d s shows %s', (seconds, clock) => {
  expect(clockOf(seconds)).toBe(clock);
});

test.each([
  ['IMG_1.HEIC', false, 'image/heic'],
  ['clip', true, 'video/mp4'],
  ['a.tar.gz', false, 'image/jpeg'],
  ['', false, 'image/jpeg'],
  ['film.MOV', true, 'video/quicktime'],
])('%j is sent as what it is', (filename, isVideo, type) => {
  expect(mimeFor(filename, isVideo)).toBe(type);
});
