import { useEffect } from 'react';
import { StyleSheet } from 'react-native';
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from 'react-native-reanimated';

import { useReducedMotion } from '../../../components/useReducedMotion';

const ROUND_MS = 1_700;

/** A ring that leaves what it lies around, again and again. */
export function Pulse(props: { size: number; color: string }) {
  const { size, color } = props;
  const reducedMotion = useReducedMotion();
  const progress = useSharedValue(0);
  useEffect(() => {
    const round = { duration: ROUND_MS, easing: Easing.out(Easing.quad) };
    progress.set(0);
    if (!reducedMotion) progress.set(withRepeat(withTiming(1, round), -1));
  }, [progress, reducedMotion]);
  const spreading = useAnimatedStyle(() => ({
    opacity: 0.6 * (1 - progress.get()),
    transform: [{ scale: 1 + 0.6 * progress.get() }],
  }));
  return (
    <Animated.View
      aria-hidden
      style={[
        StyleSheet.absoluteFill,
        { borderWidth: 2, borderRadius: size / 2, borderColor: color },
        spreading,
      ]}
    />
  );
}
