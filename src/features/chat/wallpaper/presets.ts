import type { PlainKey } from '../../../i18n/types';

export type WallpaperPreset = {
  key: string;
  /** In the section `sheets`. */
  name: PlainKey<'sheets'>;
  /** From the top of the screen to its bottom. */
  colors: readonly [string, string];
  isDark: boolean;
};

export const WALLPAPER_PRESETS: readonly WallpaperPreset[] = [
  { key: 'sky', name: 'wpSky', colors: ['#D8F1FF', '#9FD8FF'], isDark: false },
  {
    key: 'mint',
    name: 'wpMint',
    colors: ['#E3FBF1', '#A8EBCF'],
    isDark: false,
  },
  {
    key: 'sunset',
    name: 'wpSunset',
    colors: ['#FFE7D6', '#FFB8A8'],
    isDark: false,
  },
  {
    key: 'lavender',
    name: 'wpLavender',
    colors: ['#EFE8FF', '#CDBBFF'],
    isDark: false,
  },
  {
    key: 'sand',
    name: 'wpSand',
    colors: ['#FBF3E4', '#EEDDBC'],
    isDark: false,
  },
  {
    key: 'rose',
    name: 'wpRose',
    colors: ['#FFE8F1', '#FFC2D8'],
    isDark: false,
  },
  {
    key: 'night',
    name: 'wpNight',
    colors: ['#0B1530', '#1E2F63'],
    isDark: true,
  },
  {
    key: 'forest',
    name: 'wpForest',
    colors: ['#0F2A22', '#1F4D3E'],
    isDark: true,
  },
  {
    key: 'graphite',
    name: 'wpGraphite',
    colors: ['#1B1D22', '#2B2E36'],
    isDark: true,
  },
  {
    key: 'white',
    name: 'wpWhite',
    colors: ['#FFFFFF', '#FFFFFF'],
    isDark: false,
  },
];

/** Null for the theme's own background, and for one that this version lacks. */
export const presetFor = (key: string | undefined): WallpaperPreset | null =>
  WALLPAPER_PRESETS.find((preset) => preset.key === key) ?? null;
