import { files } from './files.node';
import type { ImageEditor, SavedImage } from './imageEditor.types';

const size = { width: 1, height: 1 };

async function copyAs(ending: string, uri: string): Promise<SavedImage> {
  const saved = `${files.cacheFolder}edited-${Math.random()}${ending}`;
  await files.copyAsync(uri, saved);
  return { uri: saved, ...size };
}

/** Nothing is drawn here: the picture stays as it is. */
export const imageEditor: ImageEditor = {
  sizeAsync: async () => size,
  saveJpegAsync: (uri) => copyAs('.jpg', uri),
  savePngAsync: (uri) => copyAs('.png', uri),
};
