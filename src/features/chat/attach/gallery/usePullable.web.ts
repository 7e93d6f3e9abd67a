import { useState } from 'react';
import type { ViewStyle } from 'react-native';
import { type SharedValue, useAnimatedReaction } from 'react-native-reanimated';

/** From its top a list can only be scrolled onwards. */
const PULLABLE = { touchAction: 'pan-down' } as ViewStyle;

/**
 * A browser takes a finger for itself as soon as it may scroll with it. At the
 * top of a list it leaves a pull downwards to what the list lies in.
 */
export function usePullable(scrollY: SharedValue<number>): ViewStyle | false {
  const [isAtTop, setIsAtTop] = useState(true);
  useAnimatedReaction(
    () => scrollY.get() <= 0.5,
    (isNow, was) => {
      if (isNow !== was) setIsAtTop(isNow);
    },
  );
  return isAtTop && PULLABLE;
}
