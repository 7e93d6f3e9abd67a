import { expect, test } from 'vitest';

import {
  darkTheme,
  lightTheme,
  luminance,
  type Theme,
} from '../../../theme/themes';
import { senderColor } from '../bubbles/senderColor';
import { bubbleColors } from '../bubbles/useBubbleColors';
import { onWallpaper } from './onWallpaper';
import { WALLPAPER_PRESETS } from './presets';

function contrast(one: string, other: string): number {
  const [dark = 0, bright = 0] = [one, other]
    .map(luminance)
    .sort((a, b) => a - b);
  return (bright + 0.05) / (dark + 0.05);
}

const THEMES: [name: string, Theme][] = [
  ['light', lightTheme],
  ['dark', darkTheme],
];

/** Their last letters stand for each of the eight colours. */
const WRITERS = [...'abcdefgh'];

test.each(THEMES)('words outside of bubbles are legible, %s', (name, theme) => {
  const words = [
    onWallpaper(theme),
    onWallpaper(theme, theme.textPrimary),
    onWallpaper(theme, theme.brand),
    ...WRITERS.map((id) =>
      onWallpaper(theme, senderColor(id, name === 'dark')),
    ),
    { color: theme.textSecondary, backgroundColor: theme.surfaceRaised },
  ];
  for (const { color, backgroundColor } of words)
    expect(contrast(color, backgroundColor)).toBeGreaterThan(4.5);
});

const WALLPAPERS = WALLPAPER_PRESETS.map(({ key, colors }) => [key, ...colors]);

test.each(
  THEMES.flatMap(([name, theme]) => [
    { name, theme, key: 'default', colors: [theme.chatBackground] },
    ...WALLPAPERS.map(([key, ...colors]) => ({ name, theme, key, colors })),
  ]),
)('bubbles stand out on $key, $name', ({ theme, colors }) => {
  for (const isOwn of [true, false]) {
    const { ground, edge, text } = bubbleColors(theme, isOwn);
    expect(contrast(text, ground)).toBeGreaterThan(4.5);
    for (const color of colors) {
      const seen = Math.max(contrast(ground, color), contrast(edge, color));
      expect(seen).toBeGreaterThan(1.15);
    }
  }
});
