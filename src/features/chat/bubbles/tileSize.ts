import { useState } from 'react';

import type { Attachment } from '../../../database/records';

const WIDEST = 260;
const HIGHEST = 340;
const SMALLEST = 120;
/** The least where words stand above or under it. */
const BESIDE_WORDS = 200;

export type TileSize = { width: number; height: number };
const UNKNOWN: TileSize = { width: WIDEST, height: WIDEST };

type Picture = Pick<Attachment, 'width' | 'height'>;

/** How large a picture is drawn: a square until its own size is known. */
export function tileSize(picture: Picture | undefined): TileSize {
  if (!picture?.width || !picture.height) return UNKNOWN;
  const { width, height } = picture;
  const scale = Math.min(WIDEST / width, HIGHEST / height, 1);
  return {
    width: Math.max(SMALLEST, Math.round(width * scale)),
    height: Math.max(SMALLEST, Math.round(height * scale)),
  };
}

/**
 * The size that a row has from its first frame on, also when nobody knew then how
 * large the picture is: what others stand around doesn't change its height.
 */
export function useTileSize(
  picture: Picture | undefined,
  { withWords }: { withWords: boolean },
): TileSize {
  const [{ width, height }] = useState(() => tileSize(picture));
  return { width: withWords ? Math.max(width, BESIDE_WORDS) : width, height };
}
