import type { ViewStyle } from 'react-native';
import { Easing, type SharedValue, withTiming } from 'react-native-reanimated';

export type Slide = {
  at: SharedValue<number>;
  /** How long whatever follows it takes; 0 while a finger moves it. */
  ms: SharedValue<number>;
};

export function slideTo({ at }: Slide, to: number, ms: number): void {
  at.set(withTiming(to, { duration: ms, easing: Easing.bezier(0.2, 0, 0, 1) }));
}

/** Belongs into the animated style of whatever follows. */
export function following(_ms: number): ViewStyle {
  'worklet';
  return {};
}
