import { files } from '../platform/files';
import { imageEditor } from '../platform/imageEditor';
import { middleSquare } from './middleSquare';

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

export async function createStickerFromImage(
  imageUri: string,
  createdAt = Date.now(),
): Promise<MySticker> {
  const made = await imageEditor.savePngAsync(
    imageUri,
    await middleSquare(imageUri, STICKER_PIXELS),
  );
  const uri = FOLDER + createdAt + ENDING;
  await files.moveAsync(made.uri, uri);
  return { uri, createdAt };
}

export const deleteMySticker = (uri: string): Promise<void> =>
  files.removeAsync(uri);
