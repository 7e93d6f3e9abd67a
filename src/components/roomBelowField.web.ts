import type { ViewStyle } from 'react-native';

// Browsers keep so much in sight below a field that gets the focus. The phone's
// types don't know this property.
export const roomBelowField = (height: number) =>
  ({
    scrollPaddingBottom: `min(${height}px, 60%)`,
  }) as unknown as ViewStyle;
