import { expect, test } from 'vitest';

import { initialsOf } from './initials';

test.each([
  ['blue lake', 'BL'],
  ['Ana  Maria   de Souza', 'AS'],
  ['  sun ', 'SU'],
  ['x', 'X'],
  ['🦊 fox', '🦊F'],
  ['Trip 🏖️', 'T🏖️'],
  ['Lina (work)', 'LW'],
  ['Omar -', 'OM'],
  ['سارة حداد', 'س\u200cح'],
  ['   ', '?'],
  [undefined, '?'],
])('initials of %j are %s', (name, initials) => {
  expect(initialsOf(name)).toBe(initials);
});
