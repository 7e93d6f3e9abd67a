/*
 * Checks that contact links are built and read back correctly, including shortened texts, foreign
 * addresses and broken escapes.
 */
import { expect, test } from 'vitest';

import {
  contactQrPayload,
  nameInContactLink,
  parseContactQr,
} from './contactLink';

test('a link carries a short card and is read back', () => {
  // 39 letters and an emoji are 41 UTF-16 units. The cut at 40 splits the emoji, and its left half
  // must go too.
  const link = contactQrPayload('sara_k', {
    via: 'nfc',
    name: `${'x'.repeat(39)}🎉`,
    bio: ' Hi there \r\nsecond line',
    avatarUrl: 'http://example.com/a.jpg',
  });
  expect(link).toBe(
    `ovuwendral://add-contact?u=sara_k&via=nfc&n=${'x'.repeat(39)}&b=Hi%20there`,
  );
  expect(parseContactQr(link)).toBe('sara_k');
});

test.each([
  ['https://example.com/add-contact?x=1&u=%20bob%20#top', 'bob'],
  ['https://example.com/?u=bob', null],
  ['ovuwendral://add-contact?u=', null],
  ['ovuwendral://add-contact?u=a..b', null],
  ['ovuwendral://add-contact?u=%E0%A', null],
])('%s names %s', (text, username) => {
  expect(parseContactQr(text)).toBe(username);
});

// An empty `n` clears an earlier name, while a broken one leaves it standing.
test.each([
  ['?u=sara&n=Sara+K&b=Hi', 'Sara K'],
  ['?n=Sara%3DK=dropped&n=%E0%A', 'Sara=K'],
  ['?n=Sara&n=', null],
  ['?n=%E0%A', null],
  ['', null],
])('add-contact%s calls its owner %s', (query, name) => {
  expect(nameInContactLink(`ovuwendral://add-contact${query}`)).toBe(name);
});
