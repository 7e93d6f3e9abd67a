import type { LayoutDirection } from './layoutDirection.types';

let rightToLeft: boolean | undefined;

export const layoutDirection: LayoutDirection = {
  isRtl: () => rightToLeft === true,
  follow: (_language, rtl) => {
    rightToLeft ??= rtl;
  },
};
