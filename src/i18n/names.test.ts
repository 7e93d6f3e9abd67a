import { expect, test } from 'vitest';

import { sortByName } from './names';

const names = [
  'Яна',
  'Zoë',
  'zoe',
  'أمل',
  'Émile',
  '🌙 Luna',
  '12 Street',
  '  ',
  'امل',
];
const sorted = (options: Parameters<typeof sortByName<string>>[2]) =>
  sortByName(names, (name) => name, options);

test('names stand in one order, without accents and by script', () => {
  const symbols = ['  ', '12 Street', '🌙 Luna'];
  const latin = ['Émile', 'Zoë', 'zoe'];
  const arabic = ['أمل', 'امل'];
  expect(sorted({ arabicFirst: false })).toEqual([
    ...symbols,
    ...latin,
    ...arabic,
    'Яна',
  ]);
  expect(sorted({ arabicFirst: true })).toEqual([
    ...symbols,
    ...arabic,
    ...latin,
    'Яна',
  ]);
  expect(sorted({ first: (name) => (name === 'Яна' ? 0 : 1) })[0]).toBe('Яна');
});
