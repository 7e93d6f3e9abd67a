import { useState } from 'react';

import type { Attachment } from '../../../database/records';

const WIDEST = 260;
const HIGHEST = 340;
const SMALLEST = 120;

export type TileSize = { width: number; height: number };
const UNKNOWN: TileSize = { width: WIDEST, height: WIDEST };

/** How large a picture is drawn; null until its own size is known. */
export function tileSize(
  picture: Pick<Attachment, 'width' | 'height'> | undefined,
): TileSize | null {
  if (!picture?.width || !picture.height) return null;
  const { width, height } = picture;
  const scale = Math.min(WIDEST / width, HIGHEST / height, 1);
  return {
    width: Math.max(SMALLEST, Math.round(width * scale)),
    height: Math.max(SMALLEST, Math.round(height * scale)),
  };
}

/**
 * The size that a row has once and for all: what others stand around doesn't
 * grow. What came a moment ago may still take its shape.
 */
export function useTileSize(
  picture: Pick<Attachment, 'width' | 'height'> | undefined,
  mayGrow: boolean,
): TileSize {
  const known = tileSize(picture);
  const [kept, setKept] = useState(known);
  if (!kept && known && mayGrow) setKept(known);
  return kept ?? UNKNOWN;
}
