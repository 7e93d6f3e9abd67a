import { files } from './files.node';
import type { ImageEditor } from './imageEditor.types';

const size = { width: 1, height: 1 };

/** Nothing is drawn here: the picture stays as it is. */
export const imageEditor: ImageEditor = {
  sizeAsync: async () => size,
  async saveJpegAsync(uri) {
    const saved = `${files.cacheFolder}edited-${Math.random()}.jpg`;
    await files.copyAsync(uri, saved);
    return { uri: saved, ...size };
  },
};
