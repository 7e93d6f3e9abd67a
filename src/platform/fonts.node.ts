import type { Fonts } from './fonts.types';

export const fonts: Fonts = { loadAsync: async () => undefined };
