import { palette } from './tokens';

export type Theme = {
  background: string;
  surface: string;
  surfaceRaised: string;
  border: string;
  textPrimary: string;
  textSecondary: string;
  textTertiary: string;
  divider: string;
  overlay: string;
  selected: string;
  unread: string;
  unreadText: string;
  textInverse: string;
  brand: string;
  brandPressed: string;
  brandDisabled: string;
  brandDisabledText: string;
  accent: string;
  success: string;
  danger: string;
  warning: string;
  bubbleOutgoing: string;
  bubbleOutgoingText: string;
  bubbleIncoming: string;
  bubbleIncomingText: string;
  readTick: string;
  chatBackground: string;
  chatPattern: string;
  online: string;
};

export const lightTheme: Theme = {
  background: palette.neutral50,
  surface: '#FFFFFF',
  surfaceRaised: palette.neutral100,
  border: palette.neutral200,
  textPrimary: palette.neutral900,
  textSecondary: palette.neutral500,
  textTertiary: '#8A8D99',
  divider: palette.neutral200,
  overlay: 'rgba(20,21,26,0.5)',
  selected: palette.brand100,
  unread: palette.coral,
  unreadText: palette.neutral900,
  textInverse: '#FFFFFF',
  brand: palette.brand600,
  brandPressed: palette.brand700,
  brandDisabled: palette.brand100,
  brandDisabledText: '#22208A',
  accent: palette.brand500,
  success: '#167A52',
  danger: palette.danger,
  warning: '#8A5F00',
  bubbleOutgoing: palette.brand600,
  bubbleOutgoingText: '#FFFFFF',
  bubbleIncoming: '#FFFFFF',
  bubbleIncomingText: palette.neutral900,
  readTick: palette.readTick,
  chatBackground: '#F1F1F8',
  chatPattern: 'rgba(58,54,219,0.05)',
  online: '#1F9D6B',
};

export const darkTheme: Theme = {
  background: '#1A1B22',
  surface: '#24252E',
  surfaceRaised: '#2E303A',
  border: '#2E303A',
  textPrimary: '#ECEDF2',
  textSecondary: '#A9ABB8',
  textTertiary: '#7A7D8B',
  divider: '#2E303A',
  overlay: 'rgba(0,0,0,0.62)',
  selected: '#2E303A',
  unread: palette.coral,
  unreadText: palette.neutral900,
  textInverse: palette.neutral900,
  brand: palette.lavender,
  brandPressed: '#A3A0EE',
  brandDisabled: '#2E303A',
  brandDisabledText: '#7A7D8B',
  accent: palette.lavender,
  success: '#4ACB94',
  danger: '#FF8A8A',
  warning: '#F2C14E',
  bubbleOutgoing: palette.brand600,
  bubbleOutgoingText: '#FFFFFF',
  bubbleIncoming: '#24252E',
  bubbleIncomingText: '#ECEDF2',
  readTick: palette.readTickDark,
  chatBackground: '#15161C',
  chatPattern: 'rgba(139,136,255,0.06)',
  online: '#4ACB94',
};

/** No accent changes the background, so it tells the two themes apart. */
export const isDarkTheme = (theme: Theme): boolean =>
  theme.background === darkTheme.background;

/** Of what is typed into: its frame alone would sink into a dark card. */
export const fieldFill = (theme: Theme): string =>
  isDarkTheme(theme) ? theme.surfaceRaised : theme.surface;

type Accent = {
  key: string;
  label: string;
  /** Brand colour in the light theme and the own bubbles in both. */
  light: string;
  pressed: string;
  dark: string;
};

export const DEFAULT_ACCENT_KEY = 'ovu';

export const ACCENT_OPTIONS: readonly Accent[] = [
  {
    key: DEFAULT_ACCENT_KEY,
    label: 'Wendral Indigo',
    light: palette.brand600,
    pressed: palette.brand700,
    dark: palette.lavender,
  },
  {
    key: 'cyan2',
    label: 'Wendral Blue',
    light: '#0878F9',
    pressed: '#0052D6',
    dark: '#4DA3FF',
  },
  {
    key: 'cyan',
    label: 'Cyan',
    light: '#0EA5C6',
    pressed: '#0B85A1',
    dark: '#18CFFC',
  },
  {
    key: 'indigo',
    label: 'Indigo',
    light: '#4F46E5',
    pressed: '#4338CA',
    dark: '#818CF8',
  },
  {
    key: 'teal',
    label: 'Teal',
    light: '#0D9488',
    pressed: '#0F766E',
    dark: '#2DD4BF',
  },
  {
    key: 'violet',
    label: 'Violet',
    light: '#7C3AED',
    pressed: '#6D28D9',
    dark: '#A78BFA',
  },
  {
    key: 'rose',
    label: 'Rose',
    light: '#E11D48',
    pressed: '#BE123C',
    dark: '#FB7185',
  },
  {
    key: 'amber',
    label: 'Amber',
    light: '#D97706',
    pressed: '#B45309',
    dark: '#FBBF24',
  },
  {
    key: 'emerald',
    label: 'Emerald',
    light: '#059669',
    pressed: '#047857',
    dark: '#34D399',
  },
  {
    key: 'slate',
    label: 'Graphite',
    light: '#475569',
    pressed: '#334155',
    dark: '#94A3B8',
  },
];

/** The read mark on own bubbles that the usual one would sink into. */
const PLAIN_READ_TICK = '#FFFFFF';

/** A read mark closer to the bubble's colour than this can't be made out. */
const READ_TICK_MIN_LUMINANCE_DELTA = 0.2;

function channels(color: string): [number, number, number] {
  const value = Number.parseInt(color.replace('#', ''), 16);
  return [value >> 16, (value >> 8) & 0xff, value & 0xff];
}

/** How bright it looks, from 0 to 1. */
export function luminance(color: string): number {
  const [red, green, blue] = channels(color).map((byte) => {
    const value = byte / 255;
    return value <= 0.03928 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  }) as [number, number, number];
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

export function applyAccent(
  theme: Theme,
  accentKey: string,
  scheme: 'light' | 'dark',
): Theme {
  const accent = ACCENT_OPTIONS.find((option) => option.key === accentKey);
  if (!accent) return theme;
  const dark = scheme === 'dark';
  const brand = dark ? accent.dark : accent.light;
  const tickStandsOut =
    luminance(theme.readTick) - luminance(accent.light) >
    READ_TICK_MIN_LUMINANCE_DELTA;
  return {
    ...theme,
    brand,
    brandPressed: dark ? accent.light : accent.pressed,
    accent: brand,
    bubbleOutgoing: accent.light,
    readTick: tickStandsOut ? theme.readTick : PLAIN_READ_TICK,
  };
}

/** The read mark outside its bubble, where white would say nothing. */
export const readTickOnGround = ({ readTick, brand }: Theme): string =>
  readTick === PLAIN_READ_TICK ? brand : readTick;

/** Between two #RRGGBB colours: 0 gives the first, 1 the second. */
export function mixHex(from: string, to: string, amount: number): string {
  const end = channels(to);
  const mixed = channels(from).map((start, index) =>
    Math.round(start + ((end[index] ?? start) - start) * amount)
      .toString(16)
      .padStart(2, '0'),
  );
  return `#${mixed.join('')}`.toUpperCase();
}

/** A translucent #RRGGBB colour; the opacity runs from 0 to 1. */
export function tint(color: string, opacity: number): string {
  const alpha = Math.round(opacity * 255);
  return color + alpha.toString(16).padStart(2, '0').toUpperCase();
}

/** The colours of the gradient header, from its top start to its bottom end. */
export function canopyGradient(theme: Theme): [string, string, string] {
  const color = theme.bubbleOutgoing;
  return isDarkTheme(theme)
    ? [
        mixHex(color, '#0B0B14', 0.72),
        mixHex(color, '#0B0B14', 0.58),
        mixHex(color, '#0B0B14', 0.44),
      ]
    : [mixHex(color, '#0B0B3A', 0.26), color, mixHex(color, '#FFFFFF', 0.14)];
}
