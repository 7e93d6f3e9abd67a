import type { Fonts } from './fonts.types';

export const fonts: Fonts = {
  stack: (family) => family,
  loadAsync: async () => undefined,
};
