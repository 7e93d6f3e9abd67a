import type { StyleProp, ViewStyle } from 'react-native';

import { haptics, type Impact } from '../platform/haptics';
import { Pressable, type PressableProps } from './Pressable';
import { useReducedMotion } from './useReducedMotion';
import { useScale } from './useScale';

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
  const { View, ref, scaled, scaleTo } = useScale();

  return (
    <View ref={ref} style={[containerStyle, scaled]}>
      <Pressable
        {...props}
        disabled={disabled}
        onPressIn={(event) => {
          if (!disabled && !reducedMotion) scaleTo(activeScale);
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
    </View>
  );
}
