import { expect, test } from 'vitest';

import { mapTiles } from './mapTiles';

const tilesAt = (latitude: number, longitude: number) =>
  mapTiles(latitude, longitude, 232, 132).map(
    ({ key, url, left, top }) =>
      `${key} ${/\d+\/\d+(?=\.png$)/.exec(url)?.[0]} ${left} ${top}`,
  );

test('a window shows the tiles around its centre', () => {
  expect(tilesAt(0, 0)).toEqual([
    '15/16383/16383 16383/16383 -140 -190',
    '15/16383/16384 16383/16384 -140 66',
    '15/16384/16383 16384/16383 116 -190',
    '15/16384/16384 16384/16384 116 66',
  ]);
});

test('the world goes on behind its edge, and ends at the poles', () => {
  expect(tilesAt(0, 180).slice(2)).toEqual([
    '15/32768/16383 0/16383 116 -190',
    '15/32768/16384 0/16384 116 66',
  ]);
  expect(tilesAt(90, 0)).toEqual(tilesAt(85.05, 0));
  expect(tilesAt(90, 0).length).toBeGreaterThan(0);
});
