import { imageEditor } from '../platform/imageEditor';
import type { ImageEdit } from '../platform/imageEditor.types';

/** Cuts out the middle of a picture, as large a square as it has. */
export async function middleSquare(
  uri: string,
  pixels: number,
): Promise<ImageEdit> {
  const { width, height } = await imageEditor.sizeAsync(uri);
  const side = Math.min(width, height);
  return {
    crop: {
      originX: Math.round((width - side) / 2),
      originY: Math.round((height - side) / 2),
      width: side,
      height: side,
    },
    resize: { width: pixels, height: pixels },
  };
}
