import type { ImageSize } from './imageEditor.types';

/** A freehand line. `d` is its path: "M12.0,40.5 L13.5,41.0 …". */
export type PhotoStroke = { d: string; color: string; width: number };

/** Words on a photo: extra bold, in the system's own font, with a soft shadow. */
export type PhotoLabel = {
  /** As they broke on the screen. */
  lines: string[];
  /** Of all lines, whatever letters one begins with. */
  isRtl: boolean;
  /** Upper left corner of the box in whose middle the lines stand. */
  x: number;
  y: number;
  width: number;
  fontSize: number;
  lineHeight: number;
  color: string;
};

/**
 * What was drawn on a photo. Places are counted from the photo's upper left
 * corner, and all lengths are in the unit of `shown`: how large the photo stood
 * on the screen.
 */
export type PhotoDrawing = {
  shown: ImageSize;
  strokes: PhotoStroke[];
  /** Above the strokes. */
  labels: PhotoLabel[];
};

/** A photo, and how often it is turned right by a quarter before it is drawn on. */
export type TurnedPhoto = { uri: string; quarterTurns: number };

export interface PhotoPainter {
  /**
   * Writes a new JPEG: the photo as it is seen, at its own size up to the given
   * longest side, with the drawing on it. A small photo grows, so that its words
   * are sharp. It fails rather than leave a line out.
   */
  paintAsync(
    photo: TurnedPhoto,
    drawing: PhotoDrawing,
    output: { longestSide: number; quality: number },
  ): Promise<{ uri: string } & ImageSize>;
}
