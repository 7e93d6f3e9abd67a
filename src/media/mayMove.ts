import { files } from '../platform/files';

const LONGEST_BEGINNING = 12;
/** How files begin that may hold pictures which move. */
const MOVING = /^(GIF8|.{4}ftypavi)/s;
/** Nearly all of these are still: screenshots, scans and photos. */
const MOVING_BY_PARTS = /^(.PNG|RIFF.{4}WEBP)/s;

/**
 * Stands in each PNG or WebP that moves. `zeroAt`: a place in the length beside the
 * name. The name alone stands in many a photo by chance.
 */
const MOVING_PARTS = [
  { name: 'acTL', zeroAt: -4 },
  { name: 'ANMF', zeroAt: 7 },
];
const PART_BYTES = 8;
const PIECE_BYTES = 262_144;

type Part = (typeof MOVING_PARTS)[number];

function hasPart(bytes: Uint8Array, { name, zeroAt }: Part): boolean {
  const first = name.charCodeAt(0);
  for (
    let at = bytes.indexOf(first);
    at >= 0;
    at = bytes.indexOf(first, at + 1)
  )
    if (
      bytes[at + zeroAt] === 0 &&
      String.fromCharCode(...bytes.subarray(at, at + name.length)) === name
    )
      return true;
  return false;
}

async function hasMovingPart(uri: string): Promise<boolean> {
  // A part may begin in one piece and end in the next.
  let end = new Uint8Array();
  for await (const piece of files.readPieces(uri, PIECE_BYTES)) {
    const bytes = new Uint8Array(end.length + piece.length);
    bytes.set(end);
    bytes.set(piece, end.length);
    if (MOVING_PARTS.some((part) => hasPart(bytes, part))) return true;
    end = bytes.slice(1 - PART_BYTES);
  }
  return false;
}

/** Whether a picture's file may hold several that follow each other. */
export async function mayMove(uri: string): Promise<boolean> {
  for await (const piece of files.readPieces(uri, LONGEST_BEGINNING)) {
    const beginning = String.fromCharCode(...piece);
    if (!MOVING_BY_PARTS.test(beginning)) return MOVING.test(beginning);
    break;
  }
  return hasMovingPart(uri);
}
