import { createContext, use, type ComponentProps } from 'react';
import Animated from 'react-native-reanimated';

import { useTheme } from '../../../theme/ThemeProvider';
import { motion, shadows } from '../../../theme/tokens';
import type { Rows } from './useRowMoves';

export const RowsContext = createContext<Rows | null>(null);

const sliding = {
  transform: [{ translateY: 0 }],
  transitionProperty: 'transform',
  transitionDuration: motion.standard,
  transitionTimingFunction: 'ease-out',
} as const;

type Props = ComponentProps<typeof Animated.View> & { index?: number };

/** Where a row stands in the list, on a ground that nothing shows through. */
export function MovingCell({ style, index = -1, ...props }: Props) {
  const theme = useTheme();
  const rows = use(RowsContext);
  const id = rows?.chats[index]?.id ?? '';
  const shift = rows?.shifts.get(id);
  return (
    <Animated.View
      {...props}
      style={[
        style,
        { backgroundColor: theme.background },
        shift !== undefined &&
          (rows?.slidingSince
            ? sliding
            : { transform: [{ translateY: shift }] }),
        rows?.inFront.has(id) && [{ zIndex: 1 }, shadows.small],
      ]}
    />
  );
}
