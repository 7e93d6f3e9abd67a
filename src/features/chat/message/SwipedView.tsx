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
  /** Only while a finger draws this one away. */
  swipe: Swipe | null;
};

/** Follows the finger that draws it away. */
export const SwipedView = ({ swipe, style, ...props }: SwipedViewProps) => (
  <Animated.View {...props} style={[style, swipe?.moved]} />
);
