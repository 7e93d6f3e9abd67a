import type { ImageSize } from '../platform/imageEditor.types';

/**
 * Cameras take twice as many, but such photos are made smaller before they leave.
 * A few bytes can claim five times as many, and hold up a screen for a minute.
 */
const MOST_POINTS = 100_000_000;

/** Whether a picture that came from others may be drawn. */
export const isDrawable = (
  { width, height }: ImageSize,
  mostPoints = MOST_POINTS,
): boolean => width * height <= mostPoints;
