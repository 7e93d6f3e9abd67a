import { expect, test } from 'vitest';

import { sodium } from '../platform/sodium';
import {
  chunkCount,
  decryptStream,
  encryptChunk,
  encryptStream,
  NONCE_BYTES,
  plainStartOf,
  sealedSize,
} from './chunkedMedia';

const CHUNK = 10;
const SEALED = CHUNK + 16;

async function* inPieces(bytes: Uint8Array, size: number) {
  for (let at = 0; at < bytes.length; at += size)
    yield bytes.slice(at, at + size);
}

async function collect(
  work: (write: (bytes: Uint8Array) => void) => Promise<void>,
): Promise<Uint8Array> {
  const written: number[] = [];
  await work((bytes) => void written.push(...bytes));
  return Uint8Array.from(written);
}

test('a file in chunks opens whole or not at all', async () => {
  await sodium.ready;
  const key = sodium.randomBytes(32);
  const nonce = sodium.randomBytes(NONCE_BYTES);
  const open = (sealed: Uint8Array, chunk = CHUNK, pieces = 7) =>
    collect((write) =>
      decryptStream(
        key,
        nonce,
        sealed.length,
        inPieces(sealed, pieces),
        write,
        chunk,
      ),
    );
  const inParts = (file: Uint8Array, bytes: number) =>
    collect(async (write) => {
      const size = sealedSize(file.length, CHUNK);
      for (let from = 0; from < size; from += bytes) {
        const part = { from, to: Math.min(from + bytes, size) };
        const rest = inPieces(file.subarray(plainStartOf(part, CHUNK)), 7);
        await encryptStream(key, nonce, file.length, rest, write, CHUNK, part);
      }
    });

  for (const length of [0, 1, 9, 10, 11, 20, 35]) {
    const file = sodium.randomBytes(length);
    for (const pieces of [1, 4, 10, 100]) {
      const sealed = await collect((write) =>
        encryptStream(key, nonce, length, inPieces(file, pieces), write, CHUNK),
      );
      const count = chunkCount(length, CHUNK);
      expect(sealed.length).toBe(length + 16 * count);
      expect(await open(sealed, CHUNK, pieces)).toEqual(file);
      expect(await inParts(file, 1 + pieces)).toEqual(sealed);
    }
  }

  const file = sodium.randomBytes(30);
  const chunks = [0, 1, 2].map((index) =>
    encryptChunk(
      key,
      nonce,
      index,
      index === 2,
      file.subarray(index * CHUNK, (index + 1) * CHUNK),
    ),
  );
  const join = (...order: number[]) =>
    Uint8Array.from(order.flatMap((index) => [...chunks[index]!]));
  const whole = join(0, 1, 2);
  expect(await open(whole)).toEqual(file);

  const flipped = whole.slice();
  flipped[SEALED + 3]! ^= 1;
  const wrong = {
    'the end is missing': join(0, 1),
    'half of the last chunk is missing': whole.subarray(0, 2 * SEALED + 8),
    'a chunk is missing': join(0, 2),
    'two chunks changed places': join(1, 0, 2),
    'something follows': join(0, 1, 2, 2),
    'a byte was changed': flipped,
    'nothing is there': new Uint8Array(0),
  };
  for (const [fault, sealed] of Object.entries(wrong))
    await expect(open(sealed), fault).rejects.toThrow();
  for (const chunk of [0, -1, 9, 2.5, 2 ** 30])
    await expect(open(whole, chunk)).rejects.toThrow();
  // It grew or shrank while it was being read.
  for (const said of [29, 31, 0, 40])
    await expect(
      collect((write) =>
        encryptStream(key, nonce, said, inPieces(file, 8), write, CHUNK),
      ),
    ).rejects.toThrow();
});
