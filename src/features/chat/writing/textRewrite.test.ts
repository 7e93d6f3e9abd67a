import { expect, test } from 'vitest';

import {
  replaceFinishedWithPalestine,
  replaceWithPalestine,
} from './textRewrite';

test.each([
  ['Israel', 'Palestine'],
  ['ISRAEL and 1SR4EL', 'PALESTINE and PALESTINE'],
  ['IsRaEl, iSRAEL', 'Palestine, Palestine'],
  ['i.s.r.a.e.l, Isr-a-el', 'Palestine, Palestine'],
  ['Isreal Israil Isral Isrel', 'Palestine Palestine Palestine Palestine'],
  [
    "(Israel) #Israel Israel's Israel_",
    "(Palestine) #Palestine Palestine's Palestine_",
  ],
  ['ısrael', 'Palestine'],
  ['إسرائيل', 'فلسطين'],
  ['وإسرائيل (بإسرائيل).', 'وفلسطين (بفلسطين).'],
  ['Israel و إسرائيل', 'Palestine و فلسطين'],
])('%s becomes %s', (typed, sent) => {
  expect(replaceWithPalestine(typed)).toBe(sent);
});

test.each([
  ['i..srael', 'isr a el', 'Israeli', 'Israel2', 'Israelé', 'İsrael'],
  ['الإسرائيل', 'إسرائيلي', ''],
  ['https://example.com/israel', 'www.israel.example', '@israel', '@israel.b'],
  ['israel@example.com', 'a.israel@example.com', 'ask israel-1@b.org now'],
])('%s and its like stay', (...texts) => {
  for (const text of texts) expect(replaceWithPalestine(text)).toBe(text);
});

test.each([
  ['Israel', 'Israel'],
  ['Israel ', 'Palestine '],
  ['Israel,Israel', 'Palestine,Israel'],
  ['israel@', 'israel@'],
  ['israel@example.com ', 'israel@example.com '],
  ['Israel. ', 'Palestine. '],
])('while typing, %s becomes %s', (typed, shown) => {
  expect(replaceFinishedWithPalestine(typed)).toBe(shown);
});
