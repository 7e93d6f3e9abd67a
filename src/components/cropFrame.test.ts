import { expect, test } from 'vitest';

import {
  cropPixels,
  dragFrame,
  firstFrame,
  fitPicture,
  isWhole,
  type Grip,
  type Rect,
} from './cropFrame';

// 2000 × 1000 pixels lie 400 × 200 points large in the middle of the area.
const picture = { width: 2000, height: 1000 };
const fit = fitPicture(picture, { width: 400, height: 600 });

test('a square begins in the middle, anything else with the whole picture', () => {
  expect(fit).toEqual({ x: 0, y: 200, w: 400, h: 200, scale: 0.2 });
  const square = firstFrame(fit, true);
  expect(square).toEqual({ x: 110, y: 210, w: 180, h: 180 });
  expect(cropPixels(square, fit, picture)).toEqual({
    originX: 550,
    originY: 50,
    width: 900,
    height: 900,
  });
  expect(isWhole(square, fit)).toBe(false);
  expect(isWhole(firstFrame(fit, false), fit)).toBe(true);
});

const free: Rect = { x: 100, y: 250, w: 200, h: 100 };
const square: Rect = { x: 100, y: 250, w: 100, h: 100 };

test.each<[string, Grip, [number, number], Rect, Rect]>([
  ['stops at the edge', 'move', [-500, 20], free, { ...free, x: 0, y: 270 }],
  [
    'goes along with the finger at its smallest size',
    'topLeft',
    [180, 60],
    free,
    { x: 280, y: 310, w: 60, h: 60 },
  ],
  [
    'grows as far as the picture',
    'bottomRight',
    [500, 500],
    square,
    { x: 100, y: 200, w: 200, h: 200 },
  ],
  [
    'stays square and keeps its bottom right corner',
    'topLeft',
    [500, 0],
    square,
    { x: 140, y: 290, w: 60, h: 60 },
  ],
])('a frame %s', (_, grip, [x, y], start, expected) => {
  expect(dragFrame(grip, start, { x, y }, fit, start === square)).toEqual(
    expected,
  );
});

test('the pixels never reach beyond the picture', () => {
  const odd = { width: 333, height: 333 };
  const oddFit = fitPicture(odd, { width: 100, height: 100 });
  const corner = { x: 39.95, y: 39.95, w: 60.05, h: 60.05 };
  const { originX, width } = cropPixels(corner, oddFit, odd);
  expect(originX + width).toBeLessThanOrEqual(333);
});
