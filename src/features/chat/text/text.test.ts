import { expect, test } from 'vitest';

import {
  inOneDirection,
  isRtlText,
  splitByDirection,
  splitInOneDirection,
  withPhoneNumbersInOrder,
} from '../../../messages/textDirection';
import { withFewAccents } from '../../../utils/fewAccents';
import { firstUrl, splitLinks } from '../../../messages/links';
import { linkSafetyWarning } from './linkSafety';
import {
  activeMentionQuery,
  completeMention,
  suggestMembers,
} from './mentions';
import { mentionedUsernames, parseRichText } from '../../../messages/richText';

/** Links as [text](address), the rest as it stands. */
const shown = (text: string) =>
  splitLinks(text)
    .map((piece) => (piece.url ? `[${piece.text}](${piece.url})` : piece.text))
    .join('|');

test.each([
  ['Visit www.a.bc.', 'Visit |[www.a.bc](https://www.a.bc)|.'],
  ['HTTP://A.BC/D', '[HTTP://A.BC/D](HTTP://A.BC/D)'],
  ['(see https://a.b/c)', '(see |[https://a.b/c](https://a.b/c)|)'],
  ['https://a.b/x?y=1!!', '[https://a.b/x?y=1](https://a.b/x?y=1)|!!'],
  ["https://a.b/it's", "[https://a.b/it](https://a.b/it)|'s"],
  ['شاهد https://a.b/c، ثم', 'شاهد |[https://a.b/c](https://a.b/c)|، ثم'],
  ['xhttps://a.b', 'xhttps://a.b'],
  ['@https://a.b', '@|[https://a.b](https://a.b)'],
  ['www. a', 'www. a'],
  ['ovuwendral://u/amal', '[ovuwendral://u/amal](ovuwendral://u/amal)'],
])('links in "%s"', (text, pieces) => {
  expect(shown(text)).toBe(pieces);
});

test('the first link with a page', () => {
  expect(firstUrl('ovuwendral://u/name')).toBeNull();
  expect(firstUrl('ovuwendral://u/a www.a.bc https://d.ef')).toBe(
    'https://www.a.bc',
  );
  expect(firstUrl(null)).toBeNull();
});

test.each([
  ['ovuwendral://u/name', null],
  ['https://example.com/page', null],
  ['https://a.b.c.d.e.f', null],
  ['https://', 'not valid'],
  ['http://me:secret@127.0.0.1/', 'HTTPS'],
  ['https://bank.example@evil.example/', 'username or password'],
  ['https://аpple.example/', 'imitate'],
  ['https://192.168.0.1/', 'numeric'],
  ['https://2130706433/', 'numeric'],
  ['https://[::1]/', 'numeric'],
  ['https://a.b.c.d.e.f.g', 'unusually long'],
])('the warning for %s', (address, part) => {
  const warning = linkSafetyWarning(address);
  if (part === null) expect(warning).toBeNull();
  else expect(warning).toContain(part);
});

/** Segments as kind:text, marked ones by their mark. */
const segments = (text: string) =>
  parseRichText(text)
    .map((segment) => {
      const kind = (segment.kind === 'text' && segment.mark) || segment.kind;
      return `${kind}:${segment.text}`;
    })
    .join('|');

test.each([
  ['*bold*', 'bold:bold'],
  ['a*b*', 'text:a*b*'],
  ['*bold*text', 'text:*bold*text'],
  ['* not *', 'text:* not *'],
  ['*a\nb*', 'text:*a\nb*'],
  ['*a\n*bc* *cd*', 'text:*a\n|bold:bc|text: |bold:cd'],
  ['x *y* z', 'text:x |bold:y|text: z'],
  ['*ab* and *cd*', 'bold:ab|text: and |bold:cd'],
  ['*a* and *b*', 'bold:a* and *b'],
  ['**x**', 'bold:*x*'],
  ['_snake_case_', 'italic:snake_case'],
  ['snake_case_name', 'text:snake_case_name'],
  ['~no~ `*x* @bob`', 'strike:no|text: |code:*x* @bob'],
  ['*hi @bob*', 'bold:hi |mention:@bob'],
  ['see https://a.b/*x* *y*', 'text:see |link:https://a.b/*x*|text: |bold:y'],
  ['(@bob)', 'text:(|mention:@bob|text:)'],
  ['@ab x@bob .@bob @@bob', 'text:@ab x@bob .@bob @@bob'],
  ['@Alice.', 'mention:@Alice|text:.'],
  ['@a..b', 'mention:@a..b'],
  [`@${'n'.repeat(30)}`, `mention:@${'n'.repeat(27)}|text:nnn`],
])('marks and mentions in "%s"', (text, parts) => {
  expect(segments(text)).toBe(parts);
});

test('a mentioned person counts once', () => {
  expect(mentionedUsernames('@Bob and @bob, `@eve`, @amal')).toEqual([
    'bob',
    'amal',
  ]);
});

test('hostile texts are read as quickly as others', () => {
  const since = performance.now();
  for (const part of ['*a ', '_a* ', 'https://a.....', '@aaaa.', ' *`~_'])
    parseRichText(`${part.repeat(100_000)}x`);
  // Half a second; what looks ahead from every sign takes minutes.
  expect(performance.now() - since).toBeLessThan(10_000);
});

test.each([
  ['123 שלום', true],
  ['😀 مرحبا', true],
  ['Hello مرحبا', false],
  ['× مرحبا', false],
  ['1234', false],
  [null, false],
])('"%s" reads from right to left: %s', (text, rtl) => {
  expect(isRtlText(text)).toBe(rtl);
});

test('what is written in two languages falls apart where one ends', () => {
  const parts = (text: string) =>
    splitByDirection(text).map((part) => [part.isRtl, part.text]);
  expect(parts('Hello\n\n12:30\nمرحبا\n😀')).toEqual([
    [false, 'Hello\n\n12:30'],
    [true, 'مرحبا\n😀'],
  ]);
  expect(parts('😀\nمرحبا John')).toEqual([[true, '😀\nمرحبا John']]);
  expect(parts('')).toEqual([[false, '']]);
});

test('each line that a phone draws runs as the others of its part', () => {
  const drawn = (text: string) => splitByDirection(text).map(inOneDirection);
  expect(drawn('4821')).toEqual(['\u200e4821']);
  expect(drawn('رقمي:\n\n0944 123 456\nHi')).toEqual([
    'رقمي:\n\n\u200f0944 123 456',
    'Hi',
  ]);
  // The name alone would not count, and the flag would count as English.
  expect(drawn('@omar مرحبا')).toEqual(['\u200e@omar مرحبا']);
  expect(drawn('🇱🇧 لبنان')).toEqual(['\u200f🇱🇧 لبنان']);
  // A phone knows more letters than those that part a text.
  expect(drawn('مرحبا\nनमस्ते\n١٢')).toEqual(['مرحبا\n\u200fनमस्ते\n\u200f١٢']);

  const [signed = ''] = drawn('*12* @omar');
  expect(parseRichText(signed)).toMatchObject([
    { text: '\u200e' },
    { text: '12', mark: 'bold' },
    { text: ' ' },
    { kind: 'mention', username: 'omar' },
  ]);
});

test('a text in one language keeps its side where a line begins with another', () => {
  const summary = 'Each of them:\n• ليلى has the keys';
  const [part, ...others] = splitInOneDirection(summary);
  expect(others).toEqual([]);
  expect(part?.isRtl).toBe(false);
  // Without the sign the line would begin on the right.
  expect(part?.text).toBe('Each of them:\n\u200e• ليلى has the keys');
});

test('a long text falls into blocks that end behind a word', () => {
  const text = `${'مرحبا '.repeat(2_000)}${'م'.repeat(9_000)}`;
  const blocks = splitByDirection(text).map((part) => part.text);
  expect(blocks.join('')).toBe(text);
  expect(blocks[0]).toMatch(/ $/);
  for (const block of blocks) expect(block.length).toBeLessThanOrEqual(4_000);
});

test('a letter is drawn with the accents of any language, but no pile', () => {
  const vowelled = 'ٱلسَّلَامُ عَلَيْكُمْ Zoë ที่นี่ 👨🏽‍👩🏽‍👧🏽 ⚔️\u{e0100}';
  expect(withFewAccents(vowelled)).toBe(vowelled);
  for (const accent of ['\u0301', '\u064e\u034f', '🏽', '\u200c'])
    expect(withFewAccents(`a${accent.repeat(99)}b`)).toHaveLength(
      2 + 10 * (accent === '🏽' ? 2 : 1),
    );
});

test.each([
  ['رقمي +961 3 123 456 الجديد', '+961 3 123 456'],
  ['اتصل على 03-123456', '03-123456'],
  ['٠١٠٠ ١٢٣ ٤٥٦٢', '٠١٠٠ ١٢٣ ٤٥٦٢'],
  ['في 01-02-2026 أو 2020 2021 2022', undefined],
  ['بسعر 1,250.50 و0.5', undefined],
])('phone numbers keep their order in "%s"', (text, number) => {
  const ordered = /\u2066(.*)\u2069/.exec(withPhoneNumbersInOrder(text))?.[1];
  expect(ordered?.replaceAll('\u00a0', ' ')).toBe(number);
});

test('members are suggested while a mention is typed', () => {
  const members = [
    'Sara',
    'Omar',
    'Sami',
    'Samar',
    'Rasa',
    'Lisa',
    'Isam',
    'Asad',
  ].map((name) => ({
    id: name,
    username: name.toLowerCase(),
    displayName: name,
  }));
  const names = (draft: string) =>
    suggestMembers(members, draft).map(({ id }) => id);
  expect(names('hello @Sa')).toEqual([
    'Sara',
    'Sami',
    'Samar',
    'Rasa',
    'Lisa',
    'Isam',
  ]);
  expect(names('@')).toHaveLength(6);
  expect(names('hi@sa')).toEqual([]);
  expect(activeMentionQuery('@al ')).toBeNull();
  expect(activeMentionQuery(`@${'a'.repeat(28)}`)).toBeNull();
  expect(completeMention('hello @Sa', 'sara')).toBe('hello @sara ');
});
