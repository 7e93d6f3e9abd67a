import { requireNativeModule } from 'expo';
import {
  ImageManipulator,
  type ImageRef,
  SaveFormat,
} from 'expo-image-manipulator';

import type { ImageEdit, ImageEditor, SavedImage } from './imageEditor.types';
import { seenSize, type StoredPhoto } from './storedPhoto';

type PictureModule = {
  readPhoto(uri: string): Promise<StoredPhoto>;
  /** On white, where the picture is see-through. */
  saveJpeg(image: ImageRef, quality: number): Promise<string>;
};
const pictureModule = () => requireNativeModule<PictureModule>('OvuMedia');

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
    // Its first bytes tell; drawing it could take more memory than there is.
    return seenSize(await pictureModule().readPhoto(uri));
  },
  saveJpegAsync: (uri, edit) =>
    edited(uri, edit, (image) => pictureModule().saveJpeg(image, edit.quality)),
  savePngAsync: (uri, edit) =>
    edited(
      uri,
      edit,
      async (image) => (await image.saveAsync({ format: SaveFormat.PNG })).uri,
    ),
};
