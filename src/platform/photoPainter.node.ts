import { imageEditor } from './imageEditor.node';
import type { PhotoPainter } from './photoPainter.types';

/** Nothing is drawn here: the photo stays as it is. */
export const photoPainter: PhotoPainter = {
  paintAsync: ({ uri }, _, { quality }) =>
    imageEditor.saveJpegAsync(uri, { quality }),
};
