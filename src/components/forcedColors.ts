import type { TextStyle, ViewStyle } from 'react-native';

/** Phones leave an application its colours. */
export const linedWithoutColors: ViewStyle = {};
export const filledWithoutColors: ViewStyle = {};
export const underlinedWithoutColors: TextStyle = {};
