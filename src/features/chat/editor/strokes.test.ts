import { expect, test } from 'vitest';

import { type Layers, withoutLastStroke, withStroke } from './drawing';
import { beginStroke } from './strokePath';

test('a line has no corners where a fast finger was noticed only now and then', () => {
  const stroke = beginStroke({ x: 0, y: 0 });
  expect(stroke.path()).toBe('');
  for (const [x, y] of [
    [80, 0],
    [80, 80],
    [0, 120],
    [0, 200],
  ] as const)
    stroke.moveTo({ x, y });
  const places = stroke
    .path()
    .slice(1)
    .split(' L')
    .map((place) => place.split(',').map(Number));
  expect([places[0], places.at(-1)]).toEqual([
    [0, 0],
    [0, 200],
  ]);
  const ways = places
    .slice(1)
    .map(([x = 0, y = 0], at) =>
      Math.atan2(y - places[at]![1]!, x - places[at]![0]!),
    );
  const turns = ways
    .slice(1)
    .map((way, at) => Math.abs(Math.sin((way - ways[at]!) / 2)));
  expect(Math.max(...turns)).toBeLessThan(Math.sin(Math.PI / 16));
});

test('a new stroke leaves the layers below as they are, and goes first', () => {
  const stroke = (width: number) => ({ d: 'M0,0 L1,1', color: 'red', width });
  let layers: Layers = [];
  for (let width = 0; width < 50; width += 1)
    layers = withStroke(layers, stroke(width));
  const [lowest] = layers;
  layers = withStroke(layers, stroke(50));
  expect(layers[0]).toBe(lowest);
  for (let undone = 0; undone < 20; undone += 1)
    layers = withoutLastStroke(layers);
  expect(layers.flat().map(({ width }) => width)).toEqual(
    Array.from({ length: 31 }, (_, width) => width),
  );
});
