import { files } from '../platform/files';
import { imageEditor } from '../platform/imageEditor';

export const STICKER_PIXELS = 512;

/** One for the whole phone: stickers belong to nobody's account. */
const FOLDER = `${files.documentsFolder}my-stickers/`;
const ENDING = '.png';

export type MySticker = {
  uri: string;
  /** Milliseconds since 1970; the file has its name from them. */
  createdAt: number;
};

/** The newest first. */
export async function listMyStickers(): Promise<MySticker[]> {
  const names = await files.listAsync(FOLDER);
  return names
    .filter((name) => name.endsWith(ENDING))
    .map((name) => ({
      uri: FOLDER + name,
      createdAt: Number(name.slice(0, -ENDING.length)) || 0,
    }))
    .sort((one, other) => other.createdAt - one.createdAt);
}

/** The middle of a picture, as large a square as it has. */
export async function createStickerFromImage(
  imageUri: string,
  createdAt = Date.now(),
): Promise<MySticker> {
  const { width, height } = await imageEditor.sizeAsync(imageUri);
  const side = Math.min(width, height);
  const made = await imageEditor.savePngAsync(imageUri, {
    crop: {
      originX: Math.round((width - side) / 2),
      originY: Math.round((height - side) / 2),
      width: side,
      height: side,
    },
    resize: { width: STICKER_PIXELS, height: STICKER_PIXELS },
  });
  const uri = FOLDER + createdAt + ENDING;
  await files.moveAsync(made.uri, uri);
  return { uri, createdAt };
}

export const deleteMySticker = (uri: string): Promise<void> =>
  files.removeAsync(uri);
