import { Dimensions, PixelRatio } from 'react-native';

const BASE_WIDTH = 375;
const BASE_HEIGHT = 812;
export const PHONE_MIN_WIDTH = 320;
export const PHONE_MAX_WIDTH = 430;
const PHONE_MIN_HEIGHT = 568;
const PHONE_MAX_HEIGHT = 932;

function clampedSide(
  side: number,
  [lowest, highest]: [number, number],
  unknown: number,
): number {
  if (!Number.isFinite(side) || side <= 0) return unknown;
  return Math.min(highest, Math.max(lowest, side));
}

/** The width that sizes follow: the shorter side, however the phone is held. */
export const scaleWidthOf = (a: number, b: number): number =>
  clampedSide(Math.min(a, b), [PHONE_MIN_WIDTH, PHONE_MAX_WIDTH], BASE_WIDTH);

export const scaleHeightOf = (a: number, b: number): number =>
  clampedSide(
    Math.max(a, b),
    [PHONE_MIN_HEIGHT, PHONE_MAX_HEIGHT],
    BASE_HEIGHT,
  );

export type WindowSize = { width: number; height: number; pixelRatio: number };

export function scalesFor({ width, height, pixelRatio }: WindowSize) {
  const scale = (size: number) =>
    (scaleWidthOf(width, height) / BASE_WIDTH) * size;
  const verticalScale = (size: number) =>
    (scaleHeightOf(width, height) / BASE_HEIGHT) * size;
  const moderateScale = (size: number, factor = 0.5) =>
    size + (scale(size) - size) * factor;
  const responsiveFontSize = (size: number) =>
    Math.round(Math.round(moderateScale(size) * pixelRatio) / pixelRatio);
  return { scale, verticalScale, moderateScale, responsiveFontSize };
}

// Read once: style tables are built while modules load and don't follow a
// rotation or a resized window.
const { width, height } = Dimensions.get('window');

export const device = {
  width,
  height,
  isSmallPhone: Math.min(width, height) < 350,
  isLargeScreen: Math.min(width, height) >= 600,
};

export const { scale, verticalScale, moderateScale, responsiveFontSize } =
  scalesFor({ width, height, pixelRatio: PixelRatio.get() });
