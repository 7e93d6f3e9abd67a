import type { ImageSize } from './imageEditor.types';

/** The size of a picture once it is turned by so many quarters. */
export const turnedBy = (
  quarterTurns: number,
  { width, height }: ImageSize,
): ImageSize =>
  quarterTurns % 2 === 0 ? { width, height } : { width: height, height: width };
