/**
 * URL-safe Base64 without padding, between texts and a piece of memory. Written
 * out because it runs for every message: the ways that browsers and Node offer
 * are slower, or pass over letters that don't belong.
 */
const LETTERS =
  'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_';
const NO_LETTER = -1;

const codeOf = Uint8Array.from(LETTERS, (letter) => letter.charCodeAt(0));
const valueOf = new Int8Array(128).fill(NO_LETTER);
codeOf.forEach((code, value) => (valueOf[code] = value));

const ascii = new TextDecoder();
/** Letters on their way out; grows with the longest text. */
let letters = new Uint8Array(4_096);

/** The bytes from `start` up to `end`. */
export function encodeBase64(
  bytes: Uint8Array,
  start = 0,
  end = bytes.length,
): string {
  const length = Math.ceil(((end - start) * 4) / 3);
  if (letters.length < length + 4) letters = new Uint8Array(length + 4);
  let at = 0;
  for (let from = start; from < end; from += 3) {
    // Bytes behind the end only reach letters that the length cuts off, but
    // must not colour the last one that counts.
    const second = from + 1 < end ? bytes[from + 1]! : 0;
    const third = from + 2 < end ? bytes[from + 2]! : 0;
    const bits = (bytes[from]! << 16) | (second << 8) | third;
    letters[at] = codeOf[bits >> 18]!;
    letters[at + 1] = codeOf[(bits >> 12) & 63]!;
    letters[at + 2] = codeOf[(bits >> 6) & 63]!;
    letters[at + 3] = codeOf[bits & 63]!;
    at += 4;
  }
  return ascii.decode(letters.subarray(0, length));
}

export const decodedLength = (text: string) =>
  Math.floor((text.length * 3) / 4);

/** Writes the bytes into memory that has room for `decodedLength` of them. */
export function decodeBase64Into(
  text: string,
  memory: Uint8Array,
  start: number,
): void {
  const valueAt = (index: number) =>
    valueOf[text.charCodeAt(index)] ?? NO_LETTER;
  const { length } = text;
  const left = length % 4;
  const whole = length - left;
  let at = start;
  // One letter that doesn't belong makes all bits of its group set, and so the
  // collected ones negative.
  let collected = left === 1 ? NO_LETTER : 0;
  for (let from = 0; from < whole; from += 4) {
    const bits =
      (valueAt(from) << 18) |
      (valueAt(from + 1) << 12) |
      (valueAt(from + 2) << 6) |
      valueAt(from + 3);
    collected |= bits;
    memory[at] = bits >> 16;
    memory[at + 1] = bits >> 8;
    memory[at + 2] = bits;
    at += 3;
  }
  if (left > 1) {
    const third = left === 3 ? valueAt(whole + 2) : 0;
    const bits =
      (valueAt(whole) << 18) | (valueAt(whole + 1) << 12) | (third << 6);
    // Bits that no byte takes must be zero: each text has one spelling.
    const unused = left === 3 ? 0xff : 0xffff;
    collected |= bits | -(bits & unused);
    memory[at] = bits >> 16;
    if (left === 3) memory[at + 1] = bits >> 8;
  }
  if (collected < 0) throw new Error('Not Base64');
}

export function decodeBase64(text: string): Uint8Array {
  const bytes = new Uint8Array(decodedLength(text));
  decodeBase64Into(text, bytes, 0);
  return bytes;
}

/** The form that data addresses take: "+" and "/", padded to groups of four. */
export function toStandardForm(text: string): string {
  const padded = text.padEnd(Math.ceil(text.length / 4) * 4, '=');
  return padded.replaceAll('-', '+').replaceAll('_', '/');
}

export function fromStandardForm(text: string): string {
  if (text.length % 4 !== 0 || !/^[A-Za-z0-9+/]*={0,2}$/.test(text))
    throw new Error('Not standard Base64');
  const bare = text.replace(/=+$/, '');
  return bare.replaceAll('+', '-').replaceAll('/', '_');
}
