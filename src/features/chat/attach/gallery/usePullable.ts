import type { SharedValue } from 'react-native-reanimated';
import type { ViewStyle } from 'react-native';

/** On a phone a finger moves a list and what it lies in at the same time. */
export const usePullable = (_scrollY: SharedValue<number>): ViewStyle | false =>
  false;
