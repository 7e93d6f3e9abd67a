import { loadAsync } from 'expo-font';

import type { Fonts } from './fonts.types';

export const fonts: Fonts = {
  // A phone takes one family; letters that it lacks come from the system.
  stack: (family) => family,
  loadAsync,
};
