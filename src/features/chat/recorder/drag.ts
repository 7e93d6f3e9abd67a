import { useMemo } from 'react';
import { type SharedValue, useSharedValue } from 'react-native-reanimated';

/** How far a finger slides towards the middle until nothing is sent. */
export const CANCEL_DISTANCE = 120;
/** How far up until the recording goes on without it. */
export const LOCK_DISTANCE = 90;

/** Of the button that it holds, and of what takes its place at the row's end. */
export const BUTTON_WIDTH = 48;

/** How far the finger has slid from where it began, never above 0. */
export type Drag = { inward: SharedValue<number>; up: SharedValue<number> };

export function useDrag(): Drag {
  const inward = useSharedValue(0);
  const up = useSharedValue(0);
  return useMemo(() => ({ inward, up }), [inward, up]);
}
