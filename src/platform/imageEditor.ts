import { ImageManipulator, SaveFormat } from 'expo-image-manipulator';

import type { ImageEditor } from './imageEditor.types';

export const imageEditor: ImageEditor = {
  async sizeAsync(uri) {
    const image = await ImageManipulator.manipulate(uri).renderAsync();
    const { width, height } = image;
    image.release();
    return { width, height };
  },
  async saveJpegAsync(uri, { crop, resize, quality }) {
    const context = ImageManipulator.manipulate(uri);
    if (crop) context.crop(crop);
    if (resize) context.resize(resize);
    const image = await context.renderAsync();
    const { width, height } = image;
    const saved = await image.saveAsync({
      format: SaveFormat.JPEG,
      compress: quality,
    });
    image.release();
    return { uri: saved.uri, width, height };
  },
};
