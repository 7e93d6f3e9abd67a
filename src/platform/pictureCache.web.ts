import { files } from './files';
import type { PictureCache } from './pictureCache.types';

/** A page draws a picture in its first frame only while it holds one like it. */
const held = new Map<string, HTMLImageElement>();

export const pictureCache: PictureCache = {
  async openAsync(uri) {
    const image = new Image();
    try {
      image.src = await files.viewAddressAsync(uri);
      await new Promise((resolve, reject) => {
        image.onload = resolve;
        image.onerror = reject;
      });
    } catch {
      return null;
    }
    held.set(uri, image);
    return image.src;
  },
  /** Those of the network are the browser's to keep and to clear. */
  clearAsync: async () => held.clear(),
};
