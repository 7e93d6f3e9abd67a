import type { ImageSize } from '../../../platform/imageEditor.types';

/**
 * Where a photo with its words lies: the largest upright area of 9:16 in the
 * room that there is, so that they are on the same spots on every screen.
 */
export function storyArea(room: ImageSize): ImageSize {
  const width = Math.min(room.width, (room.height * 9) / 16);
  return { width, height: (width * 16) / 9 };
}
