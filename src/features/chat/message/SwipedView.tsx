import type { ViewProps } from 'react-native';
import Animated, {
  type SharedValue,
  type useAnimatedStyle,
} from 'react-native-reanimated';

export type Swipe = {
  shift: SharedValue<number>;
  /** Moves a view by it. */
  moved: ReturnType<typeof useAnimatedStyle>;
};

export type SwipedViewProps = ViewProps & {
  /** A finger comes down on it, which belongs to what it touches. */
  onTouched: () => void;
  /** Only while a finger draws this one away. */
  swipe: Swipe | null;
};

/** Follows the finger that draws it away. */
export const SwipedView = ({
  onTouched,
  swipe,
  style,
  ...props
}: SwipedViewProps) => (
  <Animated.View
    {...props}
    onStartShouldSetResponderCapture={() => {
      onTouched();
      return false;
    }}
    style={[style, swipe?.moved]}
  />
);
