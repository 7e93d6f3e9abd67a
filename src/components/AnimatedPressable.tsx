import type { StyleProp, ViewStyle } from 'react-native';
import Animated, {
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated';

import { haptics, type Impact } from '../platform/haptics';
import { Pressable, type PressableProps } from './Pressable';
import { useReducedMotion } from './useReducedMotion';

/** Quick, with the least bit of life at its end. */
const SPRING = { stiffness: 1300, damping: 58, mass: 1 };

type Props = PressableProps & {
  /** Margins, width and place; `style` belongs to what is pressed. */
  containerStyle?: StyleProp<ViewStyle>;
  activeScale?: number;
  /** A light tap, another one, or none. */
  haptic?: boolean | Impact;
};

/** Gives way a little under the finger. */
export function AnimatedPressable({
  containerStyle,
  activeScale = 0.965,
  haptic = true,
  disabled,
  onPressIn,
  onPressOut,
  onPress,
  ...props
}: Props) {
  const reducedMotion = useReducedMotion();
  const scale = useSharedValue(1);
  const scaled = useAnimatedStyle(() => ({
    transform: [{ scale: scale.get() }],
  }));
  const scaleTo = (target: number) =>
    scale.set(reducedMotion ? 1 : withSpring(target, SPRING));

  return (
    <Animated.View style={[containerStyle, scaled]}>
      <Pressable
        {...props}
        disabled={disabled}
        onPressIn={(event) => {
          if (!disabled) scaleTo(activeScale);
          onPressIn?.(event);
        }}
        onPressOut={(event) => {
          scaleTo(1);
          onPressOut?.(event);
        }}
        onPress={(event) => {
          if (haptic) haptics.impact(haptic === true ? 'light' : haptic);
          onPress?.(event);
        }}
      />
    </Animated.View>
  );
}
