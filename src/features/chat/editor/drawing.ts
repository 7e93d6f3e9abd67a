import type { ImageSize } from '../../../platform/imageEditor.types';
import type {
  PhotoDrawing,
  PhotoStroke,
} from '../../../platform/photoPainter.types';
import { isRtlText } from '../text/textDirection';
import { lineHeightOf } from './labelLook';

/** Words on the photo. Their place is that of their middle, from its middle. */
export type Label = {
  id: number;
  text: string;
  color: string;
  fontSize: number;
  x: number;
  y: number;
};

/** How the words of a label lie there. */
export type LabelLayout = { lines: string[] } & ImageSize;

/**
 * Strokes lie on layers above each other: to add one, only the last layer is
 * drawn anew.
 */
const ON_A_LAYER = 16;

export type Layers = PhotoStroke[][];

export function withStroke(layers: Layers, stroke: PhotoStroke): Layers {
  const last = layers.at(-1);
  return last && last.length < ON_A_LAYER
    ? [...layers.slice(0, -1), [...last, stroke]]
    : [...layers, [stroke]];
}

export function withoutLastStroke(layers: Layers): Layers {
  const before = layers.slice(0, -1);
  const last = layers.at(-1)?.slice(0, -1) ?? [];
  return last.length > 0 ? [...before, last] : before;
}

/** All of it as it goes onto the photo itself. */
export const photoDrawing = (
  { width, height }: ImageSize,
  layers: Layers,
  labels: (Label & { layout: LabelLayout })[],
): PhotoDrawing => ({
  shown: { width, height },
  strokes: layers.flat(),
  labels: labels.map(({ text, color, fontSize, x, y, layout }) => ({
    lines: layout.lines,
    isRtl: isRtlText(text),
    x: (width - layout.width) / 2 + x,
    y: (height - layout.height) / 2 + y,
    width: layout.width,
    fontSize,
    lineHeight: lineHeightOf(fontSize),
    color,
  })),
});
