import { expect, test } from 'vitest';

import { animatedEmojiKey } from './animatedEmoji';
import {
  hasTypedCustomEmoji,
  searchCustomEmoji,
  splitCustomEmoji,
  toSentText,
  toTypedText,
} from './customEmoji';
import { EMOJI_CATEGORIES, newestEmojiVersion, searchEmoji } from './emojiData';
import { emojiOnlyOf, withoutLastCharacter } from './emojiText';
import { isHiddenEmoji } from './hiddenEmoji';

const KISHK = '🥣\u{e0100}';
const OMAN = '⚔️\u{e0100}';

test('our own emoji are typed in one form and sent in the other', () => {
  const sent = `a ${KISHK}🥣${OMAN}`;
  const typed = 'a \ue000🥣\ue001';
  expect(toTypedText(sent)).toBe(typed);
  expect(toSentText(typed)).toBe(sent);
  expect([sent, typed].map(hasTypedCustomEmoji)).toEqual([false, true]);
  expect(splitCustomEmoji(sent)).toMatchObject([
    'a ',
    { typed: '\ue000' },
    '🥣',
    { typed: '\ue001' },
  ]);
  expect(splitCustomEmoji('plain 🥣')).toEqual(['plain 🥣']);
});

test.each([
  ['  Soup  ', [KISHK]],
  ['oman khanjar', [OMAN]],
  ['oman soup', []],
  ['o', [KISHK, OMAN]],
  ['كشك', [KISHK]],
  [' ', []],
])('our emoji for "%s"', (query, found) => {
  expect(searchCustomEmoji(query)).toEqual(found);
});

const FAMILY = '👨\u200d👩\u200d👧';
const WALES = '🏴\u{e0067}\u{e0062}\u{e0077}\u{e006c}\u{e0073}\u{e007f}';

test.each([
  [' 😀😀 ', 2],
  [`🇱🇧 1️⃣ 👍🏽 ❤️ ${FAMILY}${WALES}${KISHK}`, 7],
  ['😀'.repeat(20), 20],
  ['😀'.repeat(21), null],
  ['😀 hi', null],
  ['#', null],
  ['  ', null],
  [null, null],
])('"%s" is large when it holds emoji only', (text, count) => {
  expect(emojiOnlyOf(text)?.length ?? null).toBe(count);
});

test.each([
  [`hi${FAMILY}`, 'hi'],
  [`hi${WALES}`, 'hi'],
  ['hi🇱🇧🇴🇲', 'hi🇱🇧'],
  ['😀 hi!', '😀 hi'],
  ['hi\ue000', 'hi'],
  ['hi\n', 'hi'],
  ['𝒳', ''],
  ['', ''],
])('a backspace after "%s" leaves "%s"', (text, rest) => {
  expect(withoutLastCharacter(text)).toBe(rest);
});

test.each([
  ['😀', '1f600'],
  ['❤', '2764_fe0f'],
  ['❤️', '2764_fe0f'],
  ['👍🏽', '1f44d_1f3fd'],
  [KISHK, null],
  ['🪑', null],
])('the moving picture of %s is %s', (emoji, key) => {
  expect(animatedEmojiKey(emoji)).toBe(key);
});

test('the picker offers what the phone can draw, and nothing hidden', () => {
  expect(EMOJI_CATEGORIES.map(({ id }) => id)).toEqual(
    'smileys people animals food travel activities objects symbols flags'.split(
      ' ',
    ),
  );
  const all = EMOJI_CATEGORIES.flatMap(({ emojis }) => emojis);
  expect(new Set(all).size).toBe(all.length);
  // Nothing of the table's own notes is left in an emoji.
  expect(all.filter((emoji) => emojiOnlyOf(emoji)?.length !== 1)).toEqual([]);
  expect(all.filter(isHiddenEmoji)).toEqual([]);
  expect(isHiddenEmoji('🏳️‍🌈')).toBe(true);
  expect([25, 27, 32, 36].map(newestEmojiVersion)).toEqual([4, 5, 13.1, 15.1]);
});

test('a search shows the closest names first', () => {
  expect(searchEmoji(' Red Heart ')[0]).toBe('❤️');
  const cats = searchEmoji('cat');
  expect(cats.slice(0, 4)).toEqual(['🐈', '😹', '😼', '🐱']);
  expect(cats.at(-1)).toBe('🪪'); // identifi-cat-ion card
  expect(searchEmoji('pinata')).toEqual(['🪅']);
  expect(searchEmoji('number sign')).toEqual(['#️⃣']);
  expect(searchEmoji('face')).toHaveLength(120);
  expect(searchEmoji('  ')).toEqual([]);
});
