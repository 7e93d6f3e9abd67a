import type { ViewStyle } from 'react-native';

/** Hides what reaches beyond the edges. */
export const clipped: ViewStyle = { overflow: 'hidden' };
