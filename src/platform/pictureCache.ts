import { Image } from 'expo-image';

import { files } from './files';
import type { PictureCache } from './pictureCache.types';

export const pictureCache: PictureCache = {
  openAsync: async (uri) => ((await files.infoAsync(uri)) ? uri : null),
  async clearAsync() {
    await Promise.all([Image.clearMemoryCache(), Image.clearDiskCache()]);
  },
};
