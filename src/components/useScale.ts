import Animated, {
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated';

/** Quick, with the least bit of life at its end. */
const SPRING = { stiffness: 1300, damping: 58, mass: 1 };

/** `ref` and `scaled` are for the `View` that comes with them. */
export function useScale() {
  const scale = useSharedValue(1);
  const scaled = useAnimatedStyle(() => ({
    transform: [{ scale: scale.get() }],
  }));
  return {
    View: Animated.View,
    ref: undefined,
    scaled,
    scaleTo: (target: number) => scale.set(withSpring(target, SPRING)),
  };
}
