import { expect, test } from 'vitest';

import { parseOverlays } from './parseOverlays';

const overlay = {
  type: 'text',
  value: 'Hello',
  x: 0.2,
  y: 0.7,
  size: 30,
  color: '#ff3b5c',
  rotation: 450,
};

test.each([
  ['a field that nobody knows', { id: 7 }, {}],
  [
    'places as text, or beyond the edges',
    { x: ' 0.3 ', y: -2 },
    { x: 0.3, y: 0 },
  ],
  ['places that count as numbers', { x: null, y: true }, { x: 0, y: 1 }],
  ['letters too small', { size: 5 }, { size: 10 }],
  ['letters too large', { size: '200' }, { size: 96 }],
  ['letters of no size', { size: null }, { size: 10 }],
  ['letters of any size', { size: 'abc' }, { size: 28 }],
  ['a size that is missing', { size: undefined }, { size: 28 }],
  ['the name of a colour', { color: 'red' }, { color: '#FFFFFF' }],
  ['a see-through colour', { color: '#ff3b5c80' }, { color: '#FFFFFF' }],
  ['no angle', { rotation: 'left' }, { rotation: 0 }],
  [
    'an emoji across the end',
    { value: `${'a'.repeat(119)}😂` },
    { value: 'a'.repeat(119) },
  ],
])('%s', (_, given, kept) => {
  expect(parseOverlays([{ ...overlay, ...given }])).toStrictEqual([
    { ...overlay, ...kept },
  ]);
});

test('what is no overlay is left out, and makes no room for later ones', () => {
  const nothing = [
    null,
    'Hello',
    { ...overlay, type: 'image' },
    { ...overlay, value: '' },
    { ...overlay, x: [0.5] },
    { ...overlay, y: undefined },
  ];
  const many = Array.from({ length: 25 }, (_, x) => ({
    ...overlay,
    x: x / 25,
  }));
  expect(parseOverlays([...nothing, ...many])).toEqual(many.slice(0, 14));
  for (const noList of [null, { ...overlay }, '[]'])
    expect(parseOverlays(noList)).toEqual([]);
});
