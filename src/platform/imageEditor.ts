import {
  ImageManipulator,
  SaveFormat,
  type SaveOptions,
} from 'expo-image-manipulator';

import type { ImageEdit, ImageEditor, SavedImage } from './imageEditor.types';

async function save(
  uri: string,
  { crop, resize, quarterTurns }: ImageEdit,
  options: SaveOptions,
): Promise<SavedImage> {
  const context = ImageManipulator.manipulate(uri);
  if (crop) context.crop(crop);
  if (resize) context.resize(resize);
  if (quarterTurns) context.rotate(quarterTurns * 90);
  const image = await context.renderAsync();
  const { width, height } = image;
  const saved = await image.saveAsync(options);
  image.release();
  return { uri: saved.uri, width, height };
}

export const imageEditor: ImageEditor = {
  async sizeAsync(uri) {
    const image = await ImageManipulator.manipulate(uri).renderAsync();
    const { width, height } = image;
    image.release();
    return { width, height };
  },
  saveJpegAsync: (uri, edit) =>
    save(uri, edit, { format: SaveFormat.JPEG, compress: edit.quality }),
  savePngAsync: (uri, edit) => save(uri, edit, { format: SaveFormat.PNG }),
};
