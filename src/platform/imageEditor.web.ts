import { addressOf } from './blobAddresses.web';
import { files } from './files';
import type { ImageEdit, ImageEditor, ImageSize } from './imageEditor.types';

async function open(uri: string): Promise<ImageBitmap> {
  const answer = await fetch(await files.viewAddressAsync(uri));
  return createImageBitmap(await answer.blob());
}

function sizeAfter(resize: ImageEdit['resize'], from: ImageSize): ImageSize {
  if (!resize) return from;
  const width = 'width' in resize ? resize.width : undefined;
  const height = resize.height;
  return {
    width: width ?? Math.round((from.width * (height ?? 1)) / from.height),
    height: height ?? Math.round((from.height * (width ?? 1)) / from.width),
  };
}

export const imageEditor: ImageEditor = {
  async sizeAsync(uri) {
    const image = await open(uri);
    const { width, height } = image;
    image.close();
    return { width, height };
  },
  async saveJpegAsync(uri, { crop, resize, quality }) {
    const image = await open(uri);
    const part = crop ?? { originX: 0, originY: 0, ...sizeOf(image) };
    const { width, height } = sizeAfter(resize, part);
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('The browser gives no drawing surface');
    // A JPEG has no transparency; black would take its place.
    context.fillStyle = '#FFFFFF';
    context.fillRect(0, 0, width, height);
    context.imageSmoothingQuality = 'high';
    context.drawImage(
      image,
      part.originX,
      part.originY,
      part.width,
      part.height,
      0,
      0,
      width,
      height,
    );
    image.close();
    const saved = await canvas.convertToBlob({ type: 'image/jpeg', quality });
    return { uri: addressOf(saved), width, height };
  },
};

const sizeOf = ({ width, height }: ImageBitmap): ImageSize => ({
  width,
  height,
});
