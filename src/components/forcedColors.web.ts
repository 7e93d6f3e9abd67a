import type { TextStyle, ViewStyle } from 'react-native';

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
