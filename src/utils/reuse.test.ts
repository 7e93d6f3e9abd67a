import { expect, test } from 'vitest';

import { reuseItems, reuseMap, reuseValue } from './reuse';

type Item = { id: string; text: string; tags?: string[] };
const idOf = ({ id }: Item) => id;

test('only what changed is replaced', () => {
  const shown: Item[] = [
    { id: 'a', text: 'one', tags: ['x'] },
    { id: 'b', text: 'two' },
  ];
  const copy = () => structuredClone(shown);
  expect(reuseItems(shown, copy(), idOf)).toBe(shown);

  const edited = copy();
  edited[1] = { id: 'b', text: 'three' };
  const next = reuseItems(shown, [{ id: 'c', text: 'new' }, ...edited], idOf);
  expect(next.map(({ text }) => text)).toEqual(['new', 'one', 'three']);
  expect(next[1]).toBe(shown[0]);
  expect(reuseItems(shown, [...copy()].reverse(), idOf)).not.toBe(shown);
  expect(reuseItems(shown, copy().slice(0, 1), idOf)).toHaveLength(1);
});

test('a map keeps its values, and itself when nothing changed', () => {
  const shown = new Map([
    ['a', ['👍']],
    ['b', ['❤️']],
  ]);
  expect(reuseMap(shown, structuredClone(shown))).toBe(shown);
  const next = reuseMap(
    shown,
    new Map([
      ['a', ['👍']],
      ['b', ['😂']],
    ]),
  );
  expect(next).not.toBe(shown);
  expect(next.get('a')).toBe(shown.get('a'));
  expect(next.get('b')).toEqual(['😂']);
  expect(reuseMap(shown, new Map([['a', ['👍']]])).size).toBe(1);
});

test('a single value', () => {
  const shown = { id: 'a' };
  expect(reuseValue(shown, { id: 'a' })).toBe(shown);
  expect(reuseValue<Item | null>(null, { id: 'b', text: '' })?.id).toBe('b');
});
