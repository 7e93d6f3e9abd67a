import type { ImageSize } from '../platform/imageEditor.types';

// All of it runs while a finger moves, on the interface's own thread.

export type Rect = { x: number; y: number; w: number; h: number };

/** Until the picture's size is known. */
export const NOWHERE: Rect = { x: 0, y: 0, w: 0, h: 0 };

/** The picture as it lies in the crop area; `scale` is points a pixel. */
export type Fit = Rect & { scale: number };

export type Grip =
  'move' | 'topLeft' | 'topRight' | 'bottomLeft' | 'bottomRight';

const MIN_SIDE = 60;
/** Of a new square, against the picture's shorter side. */
const SQUARE_SHARE = 0.9;

export function fitPicture(picture: ImageSize, area: ImageSize): Fit {
  const scale = Math.min(
    area.width / picture.width,
    area.height / picture.height,
  );
  const w = picture.width * scale;
  const h = picture.height * scale;
  return {
    scale,
    w,
    h,
    x: (area.width - w) / 2,
    y: (area.height - h) / 2,
  };
}

export function firstFrame(fit: Fit, square: boolean): Rect {
  if (!square) return { x: fit.x, y: fit.y, w: fit.w, h: fit.h };
  const side = SQUARE_SHARE * Math.min(fit.w, fit.h);
  return {
    x: fit.x + (fit.w - side) / 2,
    y: fit.y + (fit.h - side) / 2,
    w: side,
    h: side,
  };
}

const within = (value: number, lowest: number, highest: number): number => {
  'worklet';
  return Math.min(highest, Math.max(lowest, value));
};

/** Where the frame is once a grip was dragged this far from its start. */
export function dragFrame(
  grip: Grip,
  start: Rect,
  by: { x: number; y: number },
  fit: Fit,
  square: boolean,
): Rect {
  'worklet';
  const left = grip === 'topLeft' || grip === 'bottomLeft';
  const top = grip === 'topLeft' || grip === 'topRight';
  let { x, y, w, h } = start;
  if (grip === 'move') {
    x += by.x;
    y += by.y;
  } else if (square) {
    // The sideways way drives both sides; the opposite corner stays.
    const side = within(
      w + (left ? -by.x : by.x),
      MIN_SIDE,
      Math.min(fit.w, fit.h),
    );
    x = left ? start.x + start.w - side : start.x;
    y = top ? start.y + start.h - side : start.y;
    w = side;
    h = side;
  } else {
    // At the smallest size the whole frame goes along with the finger.
    if (left) x += by.x;
    if (top) y += by.y;
    w = within(w + (left ? -by.x : by.x), MIN_SIDE, fit.w);
    h = within(h + (top ? -by.y : by.y), MIN_SIDE, fit.h);
  }
  return {
    w,
    h,
    x: within(x, fit.x, fit.x + fit.w - w),
    y: within(y, fit.y, fit.y + fit.h - h),
  };
}

/** Less than a point on both sides is nobody's wish to cut. */
export const isWhole = (frame: Rect, fit: Fit): boolean =>
  Math.abs(frame.w - fit.w) < 1 && Math.abs(frame.h - fit.h) < 1;

/** What the frame holds, in the picture's own pixels. */
export function cropPixels(frame: Rect, fit: Fit, picture: ImageSize) {
  const originX = Math.max(0, Math.round((frame.x - fit.x) / fit.scale));
  const originY = Math.max(0, Math.round((frame.y - fit.y) / fit.scale));
  return {
    originX,
    originY,
    width: Math.min(Math.round(frame.w / fit.scale), picture.width - originX),
    height: Math.min(Math.round(frame.h / fit.scale), picture.height - originY),
  };
}
