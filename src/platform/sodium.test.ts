/*
 * Holds the phone's and the browser's implementation of one interface against each other: each
 * takes a turn as `here`, with the other as `there`, so that what one writes the other must read.
 * Both run on libsodium here, the phone's through a mock. The tests after the shared ones look at
 * what the browser's object can do before its library has arrived, and at its random bytes.
 */
import { describe, expect, test, vi } from 'vitest';

import { sodium as phone } from './sodium.ts';
import { sodium as browser } from './sodium.web.ts';

// The phone's binding passes the same calls on to the same C functions.
vi.mock('react-native-libsodium', async () => {
  const { default: library } = await import('libsodium-wrappers-sumo');
  await library.ready;
  return { default: library, base64_variants: library.base64_variants };
});

/** As it is while the browser still loads the library. */
const early = { ...browser };
// The spread above has already read the `ready` getter and so begun the loading, but the copy was
// complete before a call could be replaced. From here on `browser` has the library's calls, and
// `early` keeps the first ones.
await browser.ready;

/**
 * Counts upwards and wraps after 255: bytes(4, 254) is 254, 255, 0, 1.
 */
const bytes = (length: number, first = 0) =>
  Uint8Array.from({ length }, (_, index) => (first + index) % 256);
const key = bytes(32);
const nonce = bytes(24, 100);

/**
 * The empty text leaves nothing but a tag, and the second-last kinds check that a leading mark and
 * characters of several bytes survive.
 */
const texts = ['', 'a', '\uFEFFmarked', 'مرحبا 👋🏽', 'x'.repeat(70_000)];

describe.each([
  ['phone', phone, browser],
  ['browser', browser, phone],
])('%s', (_, here, there) => {
  test('opens what the other sealed, and nothing that was changed', () => {
    for (const text of texts) {
      const sealed = here.aeadEncryptText(text, 'bound', nonce, key);
      // The same nonce and key must give the same text, so both sides can be compared letter by
      // letter.
      expect(there.aeadEncryptText(text, 'bound', nonce, key)).toBe(sealed);
      expect(there.aeadDecryptText(sealed, 'bound', key)).toBe(text);
      expect(() => here.aeadDecryptText(sealed, 'other', key)).toThrow();
      // The nonce serves as a key of the wrong length, 24 bytes instead of 32.
      expect(() => here.aeadDecryptText(sealed, 'bound', nonce)).toThrow();

      const message = new TextEncoder().encode(text);
      const box = here.aeadEncrypt(message, 'bound', nonce, key);
      // 24 bytes fill exactly 32 characters of Base64, so two encoded pieces joined equal the
      // encoding of the joined bytes.
      expect(here.toBase64(nonce) + here.toBase64(box)).toBe(sealed);
      expect(there.aeadDecrypt(box, 'bound', nonce, key)).toEqual(message);
      // For the empty text this changes the tag, for the others the cipher text.
      box[0]! ^= 1;
      expect(() => here.aeadDecrypt(box, 'bound', nonce, key)).toThrow();
    }
    // 0 and 15 are too short for a nonce; 39 is a nonce of 24 and one byte less than a tag.
    for (const length of [0, 15, 39])
      expect(() =>
        here.aeadDecryptText(here.toBase64(bytes(length)), '', key),
      ).toThrow();
    expect(() => here.aeadDecrypt(bytes(15), '', nonce, key)).toThrow();
  });

  test('seals boxes and signs for the other', () => {
    const boxKeys = here.boxKeyPair();
    const box = there.boxSeal(key, boxKeys.publicKey);
    expect(here.boxSealOpen(box, boxKeys)).toEqual(key);
    expect(() => here.boxSealOpen(box, there.boxKeyPair())).toThrow();
    // One byte less than the 48 that a sealed box adds to its message.
    expect(() => here.boxSealOpen(bytes(47), boxKeys)).toThrow();

    const { publicKey, privateKey } = here.signKeyPair();
    const signature = here.signDetached('said', privateKey);
    expect(there.signVerifyDetached(signature, 'said', publicKey)).toBe(true);
    // A wrong message is an answer, false; only keys or signatures of a wrong length throw.
    expect(there.signVerifyDetached(signature, 'sad', publicKey)).toBe(false);
    expect(here.hash('قيل')).toEqual(there.hash('قيل'));
    const typed = here.passwordKey('كلمة سر', bytes(16));
    expect(typed).toHaveLength(32);
    expect(there.passwordKey('كلمة سر', bytes(16))).toEqual(typed);
    expect(() => here.passwordKey('كلمة سر', bytes(15))).toThrow();
    expect(() => here.signDetached('said', key)).toThrow();
    expect(() =>
      here.signVerifyDetached(bytes(63), 'said', publicKey),
    ).toThrow();
  });

  test('takes only the one spelling of Base64 that it writes', () => {
    // The lengths pass through every remainder by 3. From 200 upwards, the byte 251 comes to begin
    // a group, and its first six bits, 62, are the "+" or "-" in which the two alphabets differ.
    for (let length = 0; length < 70; length += 1) {
      const some = bytes(length, 200);
      const text = here.toBase64(some);
      expect(text).toBe(Buffer.from(some).toString('base64url'));
      expect(here.fromBase64(text)).toEqual(some);
      const standard = here.toStandardBase64(some);
      expect(standard).toBe(Buffer.from(some).toString('base64'));
      expect(here.fromStandardBase64(standard)).toEqual(some);
    }
    // "AB" leaves four bits over that are not zero. A lenient decoder would read the same byte as
    // from "AA", and one value would have two spellings.
    const wrong = ['A', 'AAAAA', 'AB', 'AAB', 'AA==', 'AA+A', 'AA/A', 'AA A'];
    // The last one has a character whose code, 0x141, ends in the byte of "A": cutting codes down
    // to a byte would let it through.
    for (const text of [...wrong, 'AAAA\n', 'AAéA', 'AA\u0141A'])
      expect(() => here.fromBase64(text), text).toThrow();
    for (const text of ['AA', 'AA=', 'AB==', 'A===', 'AA-A', 'AA==AAAA'])
      expect(() => here.fromStandardBase64(text), text).toThrow();
  });
});

test('a browser opens texts and keys before it has the library', () => {
  // Lengths from 0 to 199 end at every place within the cipher's blocks of 64 bytes and the tag's
  // blocks of 16.
  const ofEachLength = Array.from({ length: 200 }, (_, length) =>
    'x'.repeat(length),
  );
  for (const text of [...texts, ...ofEachLength]) {
    const key = phone.randomBytes(32);
    const sealed = phone.aeadEncryptText(
      text,
      'ربط',
      phone.randomBytes(24),
      key,
    );
    expect(early.aeadDecryptText(sealed, 'ربط', key)).toBe(text);
    expect(() => early.aeadDecryptText(sealed, 'other', key)).toThrow();
    expect(() => early.aeadDecryptText(sealed, 'ربط', nonce)).toThrow();
  }
  const box = phone.aeadEncrypt(key, '', nonce, key);
  expect(early.aeadDecrypt(box, '', nonce, key)).toEqual(key);
  box[0]! ^= 1;
  expect(() => early.aeadDecrypt(box, '', nonce, key)).toThrow();
  for (const length of [0, 15, 39])
    expect(() =>
      early.aeadDecryptText(early.toBase64(bytes(length)), '', key),
    ).toThrow();
});

test('never gives the same random bytes twice', () => {
  // Among 1,000 draws of 192 bits chance gives no repeat, so a smaller set means that bytes were
  // handed out twice.
  const drawn = Array.from({ length: 1_000 }, () =>
    browser.toBase64(browser.randomBytes(24)),
  );
  expect(new Set(drawn).size).toBe(1_000);
});
