import {
  createContext,
  memo,
  use,
  type ComponentProps,
  type RefObject,
} from 'react';
import { Platform, View } from 'react-native';
import Animated from 'react-native-reanimated';

import { useReadingPlace } from '../../../components/useReadingPlace';
import { useTheme } from '../../../theme/ThemeProvider';
import { motion, shadows } from '../../../theme/tokens';
import type { Rows } from './useRowMoves';

export const RowsContext = createContext<Rows | null>(null);

/** Browsers know transitions themselves, and draw their own views sooner. */
const MovingView =
  Platform.OS === 'web'
    ? (View as unknown as typeof Animated.View)
    : Animated.View;

const sliding = {
  transform: [{ translateY: 0 }],
  transitionProperty: 'transform',
  transitionDuration: `${motion.standard}ms`,
  transitionTimingFunction: 'ease-out',
} as const;

type CellProps = Omit<ComponentProps<typeof Animated.View>, 'ref'> & {
  ref: RefObject<View | null>;
};
type Move = { shift?: number; isSliding: boolean; isInFront: boolean };

/** Where a row stands in the list. */
export function MovingCell({ index, ...props }: CellProps & { index: number }) {
  useReadingPlace(props.ref, index);
  const rows = use(RowsContext);
  const id = rows?.chats[index]?.id ?? '';
  const shift = rows?.shifts.get(id);
  return (
    <Cell
      {...props}
      shift={shift}
      isSliding={shift !== undefined && rows?.slidingSince !== null}
      isInFront={rows?.inFront.has(id) ?? false}
    />
  );
}

/** On a ground that nothing shows through. Those that don't move aren't drawn anew. */
const Cell = memo(function Cell({
  style,
  shift,
  isSliding,
  isInFront,
  ...props
}: CellProps & Move) {
  const theme = useTheme();
  return (
    <MovingView
      {...props}
      style={[
        style,
        { backgroundColor: theme.background },
        shift !== undefined &&
          (isSliding ? sliding : { transform: [{ translateY: shift }] }),
        isInFront && [{ zIndex: 1 }, shadows.small],
      ]}
    />
  );
});
