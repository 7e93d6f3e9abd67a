import { expect, test } from 'vitest';

import { t } from '../../../i18n';
import type { Typists } from '../../../sync/presence';
import { typingLabel } from './typingLabel';

const names = (userId: string) => ({ sara: 'Sara Khalil' })[userId] ?? null;

test.each<[Typists, direct: string | null, group: string | null]>([
  [{}, null, null],
  [{ sara: 'typing' }, 'typing…', 'Sara is typing…'],
  [{ sara: 'recording' }, 'recording audio…', 'Sara is recording audio…'],
  [{ omar: 'typing' }, 'typing…', 'typing…'],
  [
    { sara: 'recording', omar: 'typing' },
    'recording audio…',
    '2 people are typing…',
  ],
])('%j reads in words', (typists, direct, group) => {
  expect(typingLabel(typists, t)).toBe(direct);
  expect(typingLabel(typists, t, names)).toBe(group);
});
