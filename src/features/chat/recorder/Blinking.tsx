import { type ReactNode, useEffect } from 'react';
import Animated, {
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from 'react-native-reanimated';

import { useReducedMotion } from '../../../components/useReducedMotion';

const HALF_MS = 600;

/** Says that something is being recorded, to whoever likes movement. */
export function Blinking({ children }: { children: ReactNode }) {
  const reducedMotion = useReducedMotion();
  const opacity = useSharedValue(1);
  useEffect(() => {
    opacity.set(
      reducedMotion
        ? 1
        : withRepeat(withTiming(0.3, { duration: HALF_MS }), -1, true),
    );
  }, [opacity, reducedMotion]);
  const blink = useAnimatedStyle(() => ({ opacity: opacity.get() }));
  return <Animated.View style={blink}>{children}</Animated.View>;
}
