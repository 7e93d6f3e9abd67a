import type { ViewStyle } from 'react-native';

/** A phone's scroll view is told by itself what to keep above the keyboard. */
export const roomBelowField = (_: number): ViewStyle => ({});
