/** They are 320 wide, and as high as a very long photo needs. */
const MOST_POINTS = 10_000_000;

const BASE64 = /^[A-Za-z0-9+/]*={0,2}$/;
const SIGNS =
  'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';

/** Nothing is decoded but what is asked for. */
const byteAt = (base64: string, at: number): number => {
  const from = Math.floor(at / 3) * 4;
  let three = 0;
  for (const sign of base64.slice(from, from + 4))
    three = three * 64 + Math.max(0, SIGNS.indexOf(sign));
  return (three >> (16 - 8 * (at % 3))) & 0xff;
};

/**
 * Whether a text in standard Base64 is a small JPEG. Of a thousand bytes one can
 * say that it has 500 million points, and it is drawn at once.
 */
export function isPreview(base64: string): boolean {
  if (!BASE64.test(base64)) return false;
  const pairAt = (at: number) =>
    byteAt(base64, at) * 256 + byteAt(base64, at + 1);
  if (pairAt(0) !== 0xffd8) return false;
  for (let at = 2; at < base64.length;) {
    const mark = pairAt(at);
    // What stands before the size: tables and the camera's notes.
    const isSize =
      mark >= 0xffc0 && mark <= 0xffcf && ![4, 8, 12].includes(mark & 0xf);
    if (isSize) {
      const points = pairAt(at + 5) * pairAt(at + 7);
      return points > 0 && points <= MOST_POINTS;
    }
    // Decoders pass over 0xff before a mark, and would read another length.
    const hasLength =
      (mark >= 0xffc4 && mark < 0xffd0) || (mark >= 0xffdb && mark < 0xffff);
    if (!hasLength) return false;
    at += 2 + pairAt(at + 2);
  }
  return false;
}
