import type { Fonts } from './fonts.types';

/** Nothing is drawn here. */
export const fonts: Fonts = {
  everywhere: [],
  forArabic: [],
  isLoaded: () => true,
  loadAsync: async () => undefined,
};
