import { useState } from 'react';

import type { Attachment } from '../../../database/records';
import type { BubbleContent } from './bubbleContent';

const WIDEST = 260;
const HIGHEST = 340;
const SMALLEST = 120;
/** The least where words stand above or under it. */
const BESIDE_WORDS = 200;

export type TileSize = { width: number; height: number };
const UNKNOWN: TileSize = { width: WIDEST, height: WIDEST };

type Picture = Pick<Attachment, 'width' | 'height'>;

function knownSize(picture: Picture | undefined): TileSize | null {
  if (!picture?.width || !picture.height) return null;
  const { width, height } = picture;
  const scale = Math.min(WIDEST / width, HIGHEST / height, 1);
  return {
    width: Math.max(SMALLEST, Math.round(width * scale)),
    height: Math.max(SMALLEST, Math.round(height * scale)),
  };
}

/** How large a picture is drawn: a square until its own size is known. */
export const tileSize = (picture: Picture | undefined): TileSize =>
  knownSize(picture) ?? UNKNOWN;

/** Fitted into its place, and small ones enlarged. */
export function gifSize({ width, height }: TileSize): TileSize {
  const scale = Math.min(220 / width, 260 / height, 1.6);
  return {
    width: Math.round(width * scale),
    height: Math.round(height * scale),
  };
}

/** Smaller than a tile of the map, so that four are always enough. */
export const MAP_SIZE: TileSize = { width: 232, height: 132 };
export const STICKER_SIZE: TileSize = { width: 140, height: 140 };

function sizeOf(content: BubbleContent, file: Picture | undefined) {
  if (content.kind === 'gif') return gifSize(content.gif);
  if (content.kind === 'location') return MAP_SIZE;
  return content.kind === 'sticker' ? STICKER_SIZE : knownSize(file);
}

const hasWords = (content: BubbleContent): boolean =>
  content.kind === 'media' && (content.text !== '' || content.topic !== null);

/** Stays once it is known: a photo that is made smaller for its way keeps its place. */
export function useTileSize(
  content: BubbleContent,
  file: Picture | undefined,
  { hasQuote }: { hasQuote: boolean },
): TileSize {
  const [first, setFirst] = useState(() => sizeOf(content, file));
  const known = first ?? sizeOf(content, file);
  if (known !== first) setFirst(known);
  const { width, height } = known ?? UNKNOWN;
  const withWords = hasQuote || hasWords(content);
  return { width: withWords ? Math.max(width, BESIDE_WORDS) : width, height };
}
