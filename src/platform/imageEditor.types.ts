export type ImageSize = { width: number; height: number };

export type ImageEdit = {
  /** In pixels of the picture as it is seen; cut before scaling. */
  crop?: { originX: number; originY: number } & ImageSize;
  /** One side alone keeps the proportions. */
  resize?: { width: number; height?: number } | { height: number };
  /** To the right, after the rest. */
  quarterTurns?: number;
};

/** From 0 to 1. */
export type JpegQuality = { quality: number };

export type SavedImage = { uri: string } & ImageSize;

export interface ImageEditor {
  /** Of the picture as it is seen, turned the way its camera was held. */
  sizeAsync(uri: string): Promise<ImageSize>;
  /** Writes a new JPEG file. */
  saveJpegAsync(
    uri: string,
    edit: ImageEdit & JpegQuality,
  ): Promise<SavedImage>;
  /** The same as a PNG, which loses nothing. */
  savePngAsync(uri: string, edit: ImageEdit): Promise<SavedImage>;
}
