import type { TextStyle, ViewStyle } from 'react-native';

import { palette } from '../theme/tokens';

/**
 * Windows' high contrast takes every fill away and gives each line its own colour,
 * also one that nobody sees otherwise.
 */
export const linedWithoutColors: ViewStyle = {
  outlineWidth: 1,
  outlineStyle: 'solid',
  outlineColor: 'transparent',
};

/** A line as thick as half of what it fills. */
export const filledWithoutColors: ViewStyle = {
  ...linedWithoutColors,
  outlineWidth: 12,
  outlineOffset: -12,
};

export const underlinedWithoutColors: TextStyle = {
  textDecorationLine: 'underline',
  textDecorationColor: 'transparent',
};

/** Drawings keep their colours there, and the ground may be white. */
export const drawnWhite = `var(--drawn-white, ${palette.neutral0})`;

/** For one that only keeps room, however thick. */
export const unseenLine = 'var(--unseen-line, transparent)';
