import type { ViewStyle } from 'react-native';

// What is only hidden, a browser still scrolls to once it has the focus. The
// phone's types don't know this value.
export const clipped = { overflow: 'clip' } as unknown as ViewStyle;
