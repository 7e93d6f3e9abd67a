import { requireNativeModule } from 'expo';
import {
  ImageManipulator,
  type ImageRef,
  SaveFormat,
} from 'expo-image-manipulator';

import type { ImageEdit, ImageEditor, SavedImage } from './imageEditor.types';

type JpegModule = {
  /** On white, where the picture is see-through. */
  saveJpeg(image: ImageRef, quality: number): Promise<string>;
};

async function edited(
  uri: string,
  { crop, resize, quarterTurns }: ImageEdit,
  save: (image: ImageRef) => Promise<string>,
): Promise<SavedImage> {
  const context = ImageManipulator.manipulate(uri);
  if (crop) context.crop(crop);
  if (resize) context.resize(resize);
  if (quarterTurns) context.rotate(quarterTurns * 90);
  const image = await context.renderAsync();
  const { width, height } = image;
  const saved = await save(image);
  image.release();
  return { uri: saved, width, height };
}

export const imageEditor: ImageEditor = {
  async sizeAsync(uri) {
    const image = await ImageManipulator.manipulate(uri).renderAsync();
    const { width, height } = image;
    image.release();
    return { width, height };
  },
  saveJpegAsync: (uri, edit) =>
    edited(uri, edit, (image) =>
      requireNativeModule<JpegModule>('OvuMedia').saveJpeg(image, edit.quality),
    ),
  savePngAsync: (uri, edit) =>
    edited(
      uri,
      edit,
      async (image) => (await image.saveAsync({ format: SaveFormat.PNG })).uri,
    ),
};
