import { files } from './files.node';
import type { ImageEditor, SavedImage } from './imageEditor.types';

const size = { width: 1, height: 1 };

async function copyAs(ending: string, uri: string): Promise<SavedImage> {
  const saved = `${files.cacheFolder}edited-${Math.random()}${ending}`;
  await files.copyAsync(uri, saved);
  return { uri: saved, ...size };
}

/** Nothing is drawn here: the picture stays as it is. Only a PNG tells its size. */
export const imageEditor: ImageEditor = {
  async sizeAsync(uri) {
    for await (const start of files.readPieces(uri, 24)) {
      const isPng = start.length === 24 && start[1] === 0x50;
      if (!isPng) break;
      const numbers = new DataView(start.buffer, start.byteOffset);
      return { width: numbers.getUint32(16), height: numbers.getUint32(20) };
    }
    return size;
  },
  saveJpegAsync: (uri) => copyAs('.jpg', uri),
  savePngAsync: (uri) => copyAs('.png', uri),
};
