import { Image } from 'expo-image';

/** Pictures from the network that were kept for the next time. */
export const pictureCache = {
  async clearAsync(): Promise<void> {
    await Promise.all([Image.clearMemoryCache(), Image.clearDiskCache()]);
  },
};
