import type { TextStyle } from 'react-native';

// Browsers know this value, the phone's types don't.
export const noOutline = { outlineStyle: 'none' } as unknown as TextStyle;
