import { open } from 'node:fs/promises';
import { crc32, deflateRawSync } from 'node:zlib';

const two = (number: number) => String(number).padStart(2, '0');

/** One line of an export, as a phone set to British English writes it. */
export const exportedLine = (at: Date, author: string, text: string) =>
  `${two(at.getDate())}/${two(at.getMonth() + 1)}/${at.getFullYear()}, ` +
  `${two(at.getHours())}:${two(at.getMinutes())} - ${author}: ${text}`;

const SAID = [
  'Are you coming tonight?',
  'نعم، بعد الساعة ٨ إن شاء الله',
  'IMG-20190105-WA0001.jpg (file attached)\nThe view from up here 👨‍👩‍👧',
  '<Media omitted>',
  'See you there, and bring the book that I lent you',
];

/** A chat of so many messages, some of an hour apart. */
export function exportedChat(
  count: number,
  authors = ['Amal', 'Omar'],
  from = new Date(2019, 0, 5, 9, 30),
): string {
  const lines = Array.from({ length: count }, (_, index) =>
    exportedLine(
      new Date(from.getTime() + index * 47 * 60_000),
      authors[index % authors.length]!,
      SAID[index % SAID.length]!,
    ),
  );
  return `${lines.join('\n')}\n`;
}

type Packed = {
  name: string;
  content: string | Uint8Array;
  /** Otherwise deflated. */
  isStored?: boolean;
};

const ELSEWHERE = 0xffffffff;

const longNumbers = (...numbers: number[]) =>
  Buffer.from(BigUint64Array.from(numbers, BigInt).buffer);

const largeNumbers = (...numbers: number[]) => [
  Buffer.from([1, 0, 24, 0]),
  longNumbers(...numbers),
];

/** Of a directory with so many entries and bytes, at a place. */
const largeEnd = (entries: number, bytes: number, at: number) => [
  Buffer.from('PK\x06\x06'),
  longNumbers(44),
  Buffer.from([45, 0, 45, 0]),
  Buffer.alloc(8),
  longNumbers(entries, entries, bytes, at),
  Buffer.from('PK\x06\x07'),
  Buffer.alloc(4),
  longNumbers(at + bytes),
  Buffer.from([1, 0, 0, 0]),
];

/**
 * Writes an archive as another messenger exports it. `mediaBytes`: of the photos
 * in it, which take no room on the disk. `isLarge`: with the numbers in the places
 * that archives above 4 GB have for them.
 */
export async function writeExport(
  path: string,
  entries: Packed[],
  { mediaBytes = 0, photos = 50, isLarge = false } = {},
): Promise<void> {
  const file = await open(path, 'w');
  const directory: Buffer[] = [];
  let at = 0;

  const add = async (
    name: string,
    method: number,
    checksum: number,
    packedBytes: number,
    bytes: number,
    content?: Uint8Array,
  ) => {
    const encoded = Buffer.from(name);
    const shared = Buffer.alloc(26);
    shared.writeUInt16LE(20, 0);
    // Names are UTF-8.
    shared.writeUInt16LE(0x800, 2);
    shared.writeUInt16LE(method, 4);
    shared.writeUInt32LE(checksum, 10);
    shared.writeUInt32LE(packedBytes, 14);
    shared.writeUInt32LE(bytes, 18);
    shared.writeUInt16LE(encoded.length, 22);
    const header = Buffer.concat([Buffer.from('PK\x03\x04'), shared, encoded]);
    const rest = Buffer.alloc(14);
    rest.writeUInt32LE(isLarge ? ELSEWHERE : at, 10);
    const extra = isLarge ? largeNumbers(bytes, packedBytes, at) : [];
    if (isLarge) {
      shared.writeUInt32LE(ELSEWHERE, 14);
      shared.writeUInt32LE(ELSEWHERE, 18);
      shared.writeUInt16LE(28, 24);
    }
    const start = Buffer.from('PK\x01\x02\x14\0');
    directory.push(Buffer.concat([start, shared, rest, encoded, ...extra]));
    await file.write(header, 0, header.length, at);
    at += header.length;
    if (content) await file.write(content, 0, content.length, at);
    at += packedBytes;
  };

  for (const { name, content, isStored } of entries) {
    const bytes = Buffer.from(content);
    const packed = isStored ? bytes : deflateRawSync(bytes);
    const method = isStored ? 0 : 8;
    await add(name, method, crc32(bytes), packed.length, bytes.length, packed);
  }
  const photoBytes = Math.floor(mediaBytes / photos);
  if (photoBytes > 0)
    for (let index = 1; index <= photos; index++) {
      const name = `IMG-20190105-WA${String(index).padStart(4, '0')}.jpg`;
      await add(name, 0, 0, photoBytes, photoBytes);
    }

  const records = Buffer.concat(directory);
  const end = Buffer.alloc(22);
  end.write('PK\x05\x06');
  end.writeUInt16LE(directory.length, 8);
  end.writeUInt16LE(directory.length, 10);
  end.writeUInt32LE(records.length, 12);
  end.writeUInt32LE(isLarge ? ELSEWHERE : at, 16);
  const large = isLarge ? largeEnd(directory.length, records.length, at) : [];
  const last = Buffer.concat([records, ...large, end]);
  await file.write(last, 0, last.length, at);
  await file.close();
}
