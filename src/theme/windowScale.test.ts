import { expect, test } from 'vitest';

import { scalesFor } from './windowScale';

// [shorter side, pixel ratio], spacing of 16/24/48, gutter and row height,
// font sizes from the smallest to the largest
test.each([
  [320, 2, [15, 23, 46], [15, 62], [11, 13, 15, 17, 21, 26, 34]],
  [375, 3, [16, 24, 48], [16, 64], [12, 14, 16, 18, 22, 28, 36]],
  [412, 2.625, [16, 25, 49], [16, 66], [13, 15, 17, 19, 23, 29, 38]],
  [430, 3, [17, 25, 50], [17, 66], [13, 15, 17, 19, 24, 30, 39]],
  [800, 2, [17, 25, 50], [17, 66], [13, 15, 17, 20, 24, 30, 39]],
  [0, 2, [16, 24, 48], [16, 64], [12, 14, 16, 18, 22, 28, 36]],
])(
  'sizes on a window %i wide at ratio %f',
  (side, pixelRatio, gaps, layout, fonts) => {
    for (const [width, height] of [
      [side, side * 2],
      [side * 2, side],
    ] as const) {
      const scales = scalesFor({ width, height, pixelRatio });
      const space = (base: number) =>
        Math.round(scales.moderateScale(base, 0.25));
      expect([16, 24, 48].map(space)).toEqual(gaps);
      expect([16, 64].map(space)).toEqual(layout);
      expect(
        [12, 14, 16, 18, 22, 28, 36].map(scales.responsiveFontSize),
      ).toEqual(fonts);
    }
  },
);
