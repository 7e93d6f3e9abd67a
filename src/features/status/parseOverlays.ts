import type { StatusOverlay } from './status';

/** On one photo. */
export const MAX_OVERLAYS = 20;
export const MAX_OVERLAY_TEXT = 120;

const SIZES = { smallest: 10, largest: 96, usual: 28 };
const WHITE = '#FFFFFF';

/** NaN for what stands for no number. */
const numberOf = (value: unknown): number =>
  typeof value === 'object' && value !== null ? NaN : Number(value);

const within = (value: number, lowest: number, highest: number): number =>
  Math.min(highest, Math.max(lowest, value));

function parseOverlay(entry: unknown): StatusOverlay | null {
  if (typeof entry !== 'object' || entry === null) return null;
  const { type, value, color, ...rest } = entry as Record<string, unknown>;
  if (type !== 'text' && type !== 'emoji') return null;
  if (typeof value !== 'string' || value === '') return null;
  const [x, y, size, rotation] = [
    numberOf(rest.x),
    numberOf(rest.y),
    numberOf(rest.size),
    numberOf(rest.rotation),
  ];
  if (!Number.isFinite(x) || !Number.isFinite(y)) return null;
  return {
    type,
    // Half an emoji would be refused with all the rest.
    value: value.slice(0, MAX_OVERLAY_TEXT).replace(/[\ud800-\udbff]$/, ''),
    x: within(x, 0, 1),
    y: within(y, 0, 1),
    size: Number.isFinite(size)
      ? within(size, SIZES.smallest, SIZES.largest)
      : SIZES.usual,
    color:
      typeof color === 'string' && /^#[\da-f]{6}$/i.test(color) ? color : WHITE,
    rotation: Number.isFinite(rotation) ? rotation : 0,
  };
}

/** What lies on a photo, as it is stored and shown. Never fails. */
export const parseOverlays = (value: unknown): StatusOverlay[] =>
  Array.isArray(value)
    ? value
        .slice(0, MAX_OVERLAYS)
        .map(parseOverlay)
        .filter((overlay) => overlay !== null)
    : [];
