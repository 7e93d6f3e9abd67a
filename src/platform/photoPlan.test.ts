import { expect, test } from 'vitest';

import { planPhoto } from './photoPlan';
import { readingOf } from './storedPhoto';

/** Where the file's first, second and last corner are seen. */
const corners = (orientation: number) => {
  const { turn } = readingOf({ width: 2, height: 1, orientation }, 4096);
  const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = turn;
  const seen = (x: number, y: number) =>
    `${a * x + b * y + c}${d * x + e * y + f}`;
  return `${seen(0, 0)} ${seen(1, 0)} ${seen(1, 1)}`;
};

test('a photo stands upright however its camera was held', () => {
  // Left and top are 0, right and bottom 1.
  expect([0, 1, 2, 3, 4, 5, 6, 7, 8].map(corners)).toEqual([
    '00 10 11',
    '00 10 11',
    '10 00 01',
    '11 01 00',
    '01 11 10',
    '00 01 11',
    '10 11 01',
    '11 10 00',
    '01 00 10',
  ]);
});

test('a photo that its camera turned can be turned on', () => {
  const stored = { width: 4000, height: 3000, orientation: 6 };
  expect(readingOf(stored, Infinity, 3)).toEqual({
    size: { width: 4000, height: 3000 },
    sample: 1,
    turn: [1, 0, 0, 0, 1, 0, 0, 0, 1],
  });
});

test.each([
  ['as large as it is', [4000, 3000, 1], 4096, [4000, 3000, 1]],
  ['held sideways', [4000, 3000, 6], 4096, [3000, 4000, 1]],
  ['smaller than its file', [8192, 6144, 8], 4096, [3072, 4096, 2]],
  ['too large for the memory', [12000, 9000, 1], 8000, [6000, 4500, 2]],
  ['far smaller than its file', [8001, 6001, 1], 1600, [2000, 1500, 4]],
])('reads a photo %s', (_, stored, longestSide, expected) => {
  const [width = 0, height = 0, orientation = 1] = stored;
  const { size, sample } = readingOf(
    { width, height, orientation },
    longestSide,
  );
  expect([size.width, size.height, sample]).toEqual(expected);
});

const shown = { width: 360, height: 270 };
const stroke = { d: 'M-1.5,2.0 L36.0,4.0', color: '#FF3B5C', width: 9 };

test('a drawing grows with the photo, and its lines stay in place', () => {
  const label = {
    ...{ lines: ['مرحبا', 'يا عمر'], isRtl: true, color: '#FFFFFF' },
    ...{ x: 100, y: 50, width: 80, fontSize: 30, lineHeight: 42 },
  };
  const plan = planPhoto(
    { width: 4000, height: 3000 },
    { shown, strokes: [stroke], labels: [label] },
    3600,
  );
  expect(plan).toMatchObject({
    ...{ width: 3600, height: 2700, shadow: { offset: 10, blur: 40 } },
    strokes: [{ points: [-15, 20, 360, 40], width: 90 }],
    lines: [
      { text: 'مرحبا', x: 1400, top: 500, height: 420, fontSize: 300 },
      { text: 'يا عمر', x: 1400, top: 920, height: 420, fontSize: 300 },
    ],
  });
});

test('a small photo grows, so that words on it are sharp', () => {
  const photo = { width: 300, height: 100 };
  const nothing = { shown, strokes: [], labels: [] };
  expect(planPhoto(photo, nothing, 4096)).toMatchObject({
    width: 1200,
    height: 400,
  });
});

test('a line that can’t be read is not left out', () => {
  const broken = { ...stroke, d: 'M1.0,2.0 LNaN,4.0' };
  const plan = () =>
    planPhoto(shown, { shown, strokes: [broken], labels: [] }, 4096);
  expect(plan).toThrow('LNaN,4.0');
});
