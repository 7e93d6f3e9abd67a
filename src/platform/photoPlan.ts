import type { ImageSize } from './imageEditor.types';
import type { PhotoDrawing, PhotoStroke } from './photoPainter.types';

/** Corners of a line: x and y in turn. */
type PlannedStroke = { points: number[]; color: string; width: number };

export type PlannedLine = {
  text: string;
  isRtl: boolean;
  /** Where the line has its middle. */
  x: number;
  top: number;
  height: number;
  fontSize: number;
  color: string;
};

/** A drawing in pixels of the photo that goes out. */
export type PhotoPlan = ImageSize & {
  strokes: PlannedStroke[];
  lines: PlannedLine[];
  /** Below the words: how far it lies from them, and how far it spreads. */
  shadow: { offset: number; blur: number };
};

/** Smaller photos grow: words would be unreadable on them. */
const LEAST_SIDE = 1_200;

const SHADOW = { offset: 1, blur: 4 };

const CORNER = /^[ML](-?\d+(?:\.\d+)?),(-?\d+(?:\.\d+)?)$/;

const cornersOf = ({ d }: PhotoStroke): number[] =>
  d.split(' ').flatMap((corner) => {
    const [, x, y] = CORNER.exec(corner) ?? [];
    // Half a line could leave readable what it was to hide.
    if (!x || !y) throw new Error(`Not a corner of a line: ${corner}`);
    return [Number(x), Number(y)];
  });

export function planPhoto(
  photo: ImageSize,
  { shown, strokes, labels }: PhotoDrawing,
  longestSide: number,
): PhotoPlan {
  const longest = Math.max(photo.width, photo.height);
  const change = Math.min(longestSide, Math.max(LEAST_SIDE, longest)) / longest;
  const width = Math.max(1, Math.round(photo.width * change));
  const height = Math.max(1, Math.round(photo.height * change));
  const scale = width / shown.width;
  if (!(scale > 0 && scale < Infinity))
    throw new Error('The photo has no size');
  return {
    width,
    height,
    strokes: strokes.map((stroke) => ({
      points: cornersOf(stroke).map((place) => place * scale),
      color: stroke.color,
      width: stroke.width * scale,
    })),
    lines: labels.flatMap((label) =>
      label.lines.map((text, index) => ({
        text,
        isRtl: label.isRtl,
        x: (label.x + label.width / 2) * scale,
        top: (label.y + index * label.lineHeight) * scale,
        height: label.lineHeight * scale,
        fontSize: label.fontSize * scale,
        color: label.color,
      })),
    ),
    shadow: { offset: SHADOW.offset * scale, blur: SHADOW.blur * scale },
  };
}
