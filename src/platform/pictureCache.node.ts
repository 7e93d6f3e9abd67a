import { files } from './files.node';
import type { PictureCache } from './pictureCache.types';

/** Nothing is drawn here. */
export const pictureCache: PictureCache = {
  openAsync: async (uri) => ((await files.infoAsync(uri)) ? uri : null),
  clearAsync: async () => undefined,
};
