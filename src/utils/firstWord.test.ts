import { expect, test } from 'vitest';

import { firstWord } from './firstWord';

test.each([
  [' Sara Haddad', 'Sara'],
  ['My love', 'My love'],
  ['My', 'My'],
  ['Alma Said', 'Alma'],
  ['عبد الرحمن حداد', 'عبد الرحمن'],
  ['أبو عبد الله السوري', 'أبو عبد الله'],
  ['أمل حداد', 'أمل'],
  ['', ''],
])('%j is called %j in short', (name, short) => {
  expect(firstWord(name)).toBe(short);
});
