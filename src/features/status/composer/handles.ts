import type { ImageSize } from '../../../platform/imageEditor.types';
import type { StatusOverlay } from '../status';
import { overlayUnit } from './StoryOverlays';

type Place = { x: number; y: number };

/** Around words that are wider than their handle would be. */
const BESIDE_WORDS = 8;

/**
 * What a finger takes hold of, on the photo's area. `drawn` is in the unit of
 * sizes, and null until then.
 */
export function handleOf(
  { x, y, size }: StatusOverlay,
  drawn: ImageSize | null,
  area: ImageSize,
) {
  const unit = overlayUnit(area.width);
  const side = 2 * size * unit;
  const width = Math.max(side, (drawn?.width ?? 0) * unit + 2 * BESIDE_WORDS);
  const height = Math.max(side, (drawn?.height ?? 0) * unit);
  return {
    left: x * area.width - width / 2,
    top: y * area.height - height / 2,
    width,
    height,
  };
}

export type Handle = ReturnType<typeof handleOf>;

/** The highest one at this place, or -1. */
export const handleAt = ({ x, y }: Place, handles: Handle[]): number =>
  handles.findLastIndex(
    ({ left, top, width, height }) =>
      x >= left && x <= left + width && y >= top && y <= top + height,
  );
