import { Dimensions, PixelRatio } from 'react-native';

const BASE_WIDTH = 375;
const PHONE_MIN_WIDTH = 320;
const PHONE_MAX_WIDTH = 430;

/** The shorter side, however the phone is held; tablets count as large phones. */
function effectiveWidth(width: number, height: number): number {
  const side = Math.min(width, height);
  if (!Number.isFinite(side) || side <= 0) return BASE_WIDTH;
  return Math.min(PHONE_MAX_WIDTH, Math.max(PHONE_MIN_WIDTH, side));
}

export type WindowSize = { width: number; height: number; pixelRatio: number };

export function scalesFor({ width, height, pixelRatio }: WindowSize) {
  const ratio = effectiveWidth(width, height) / BASE_WIDTH;
  /** Follows the window's width in part: by half, unless told otherwise. */
  const moderateScale = (size: number, factor = 0.5) =>
    size + (ratio * size - size) * factor;
  const responsiveFontSize = (size: number) =>
    Math.round(Math.round(moderateScale(size) * pixelRatio) / pixelRatio);
  return { moderateScale, responsiveFontSize };
}

// Read once: style tables are built while modules load and don't follow a
// rotation or a resized window.
export const { moderateScale, responsiveFontSize } = scalesFor({
  ...Dimensions.get('window'),
  pixelRatio: PixelRatio.get(),
});
