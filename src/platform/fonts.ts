import { loadAsync } from 'expo-font';

import type { Fonts } from './fonts.types';

export const fonts: Fonts = { loadAsync };
