import type { FontFiles } from './fonts.types';

/** Nothing is drawn here. */
export const everywhere: FontFiles[] = [];
export const forArabic: FontFiles[] = [];
