import type { ImagePicker, PickedMedia } from './imagePicker.types';
import { takePhoto } from './webcam.web';

function chooseFile(accept: string): Promise<File | null> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = accept;
  return new Promise((resolve) => {
    input.onchange = () => resolve(input.files?.[0] ?? null);
    input.oncancel = () => resolve(null);
    input.click();
  });
}

async function pickedPhoto(file: Blob | null): Promise<PickedMedia | null> {
  if (!file) return null;
  // Turned the way its camera was held, as it will be seen.
  const image = await createImageBitmap(file);
  const { width, height } = image;
  image.close();
  return {
    uri: URL.createObjectURL(file),
    kind: 'image',
    width,
    height,
    durationMs: null,
    byteSize: file.size,
    mimeType: file.type,
  };
}

export const imagePicker: ImagePicker = {
  pickImageAsync: async () => pickedPhoto(await chooseFile('image/*')),
  // Nothing records videos in a browser: as on a phone whose camera is missing.
  captureAsync: async (kind) =>
    kind === 'photo' ? pickedPhoto(await takePhoto()) : null,
};
