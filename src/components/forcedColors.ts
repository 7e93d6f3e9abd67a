import type { TextStyle, ViewStyle } from 'react-native';

import { palette } from '../theme/tokens';

/** Phones leave an application its colours. */
export const linedWithoutColors: ViewStyle = {};
export const filledWithoutColors: ViewStyle = {};
export const underlinedWithoutColors: TextStyle = {};
export const drawnWhite: string = palette.neutral0;
export const unseenLine = 'transparent';
