import { expect, test } from 'vitest';

import { jpegOf, pngOf } from '../../test/pictureHeaders';
import { isPreview } from './isPreview';

/** Filling, a mark without a length, and the size that decoders find. */
const HIDDEN = Buffer.concat([
  Buffer.from('ffd8ffff0100ffc000110859d859d803', 'hex'),
  Buffer.alloc(244),
  Buffer.from(jpegOf(9, 9), 'base64').subarray(6),
]).toString('base64');

test.each([
  ['a small JPEG', jpegOf(320, 240), true],
  ['one of a very long photo, with notes', jpegOf(320, 13_107, 3_001), true],
  ['a few bytes of 529 million points', jpegOf(23_000, 23_000), false],
  ['one whose notes hide that', jpegOf(23_000, 23_000, 255), false],
  ['one with another size for decoders', HIDDEN, false],
  ['one that reads otherwise without gaps', `/9j/ ${jpegOf(9, 9)}`, false],
  ['another kind of picture', pngOf(10, 10).toString('base64'), false],
  ['half a JPEG', jpegOf(320, 240).slice(0, 8), false],
  ['nothing', '', false],
])('%s', (_, base64, isOne) => {
  expect(isPreview(base64)).toBe(isOne);
});
