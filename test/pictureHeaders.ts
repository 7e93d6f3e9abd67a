/** Pictures that say how large they are, and hold next to nothing. */

/** `movesAt`: where in the file it says that it moves. */
export function pngOf(
  width: number,
  height: number,
  movesAt?: number,
): Buffer<ArrayBuffer> {
  const png = Buffer.alloc(movesAt === undefined ? 40 : movesAt + 28);
  if (movesAt !== undefined) png.write('\0\0\0\x08acTL', movesAt, 'latin1');
  png.write('\x89PNG\r\n\x1a\n', 'latin1');
  png.write('IHDR', 12);
  png.writeUInt32BE(width, 16);
  png.writeUInt32BE(height, 20);
  return png;
}

/** In Base64. `notes`: of its camera, before the size. */
export function jpegOf(width: number, height: number, notes = 0): string {
  const note = Buffer.alloc(4 + notes);
  note.writeUInt16BE(0xffe1);
  note.writeUInt16BE(2 + notes, 2);
  const size = Buffer.from('ffc00011080000000003', 'hex');
  size.writeUInt16BE(height, 5);
  size.writeUInt16BE(width, 7);
  const start = Buffer.from('ffd8', 'hex');
  return Buffer.concat([start, note, size, Buffer.alloc(20)]).toString(
    'base64',
  );
}

/** The same JPEG, which now claims 529 million points. */
export function hugeFrom(jpeg: Buffer): Buffer {
  const huge = Buffer.from(jpeg);
  const size = huge.indexOf('ffc0', 'hex');
  huge.writeUInt16BE(23_000, size + 5);
  huge.writeUInt16BE(23_000, size + 7);
  return huge;
}
