import type { ImageSize } from '../platform/imageEditor.types';

/**
 * Photos are made smaller than this before they leave. A few bytes can claim thirty
 * times as many, and hold up a screen for a minute.
 */
const MOST_POINTS = 17_000_000;

/** Whether a picture that came from others may be drawn. */
export const isDrawable = (
  { width, height }: ImageSize,
  mostPoints = MOST_POINTS,
): boolean => width * height <= mostPoints;
