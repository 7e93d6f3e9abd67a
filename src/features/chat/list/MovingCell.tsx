import { createContext, use, type ComponentProps } from 'react';
import Animated from 'react-native-reanimated';

import { useTheme } from '../../../theme/ThemeProvider';
import { motion } from '../../../theme/tokens';

/** True while rows change places. Otherwise they are only scrolled and reused. */
export const MovingContext = createContext(false);

const sliding = {
  transitionProperty: 'top',
  transitionDuration: motion.standard,
  transitionTimingFunction: 'ease-out',
} as const;

/** Where a row stands in the list: it slides to its new place. */
export function MovingCell({
  style,
  ...props
}: ComponentProps<typeof Animated.View>) {
  const theme = useTheme();
  const isMoving = use(MovingContext);
  const ground = { backgroundColor: theme.background };
  return (
    <Animated.View {...props} style={[style, ground, isMoving && sliding]} />
  );
}
