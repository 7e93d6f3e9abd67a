import { useCallback } from 'react';
import {
  cancelAnimation,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

import { layoutDirection } from '../../../platform/layoutDirection';
import { dragged, isPulledAway, nextPage, type Range } from './paging';
import { SETTLE } from './useZoom';
import type { Size } from './zoom';

const TURN = {
  damping: 32,
  stiffness: 260,
  mass: 0.8,
  overshootClamping: true,
};
const LEAVE_MS = 160;
/** Between two pages. */
const GAP = 16;

type Options = {
  page: Size;
  range: Range;
  onTurn: (place: number) => void;
  onLeave: () => void;
};

/** Turns from photo to photo, and pulls the one in view away from the chat. */
export function usePaging({ page, range, onTurn, onLeave }: Options) {
  /** In pages. */
  const position = useSharedValue(0);
  const pull = useSharedValue(0);
  /** Something on the page follows the finger itself. */
  const isLocked = useSharedValue(false);
  /** The page that is in view when nothing moves. */
  const place = useSharedValue(0);
  /** Where a finger has drawn it, beyond the last one, too. */
  const drawn = useSharedValue(0);

  // The next photo lies where reading leads to.
  const onward = layoutDirection.isRtl() ? -1 : 1;
  const step = (page.width + GAP) * onward;

  function turnTo(next: number, speed = 0): void {
    'worklet';
    position.set(withSpring(next, { ...TURN, velocity: speed }));
    if (next === place.get()) return;
    place.set(next);
    scheduleOnRN(onTurn, next);
  }

  const lock = useCallback(
    (locked: boolean) => isLocked.set(locked),
    [isLocked],
  );

  return {
    lock,
    position,
    pull,
    step,
    isLocked,
    turnTo,
    /** From the keyboard: to the left or to the right. False at the end. */
    turnBy(sideways: number): boolean {
      const next = place.get() + sideways * onward;
      if (next < range.first || next > range.last) return false;
      turnTo(next);
      return true;
    },
    grab() {
      'worklet';
      cancelAnimation(position);
      drawn.set(position.get());
    },
    moveBy(byX: number) {
      'worklet';
      drawn.set(drawn.get() - byX / step);
      position.set(dragged(drawn.get(), range));
    },
    letGo(speedX: number) {
      'worklet';
      const speed = -speedX / step;
      turnTo(nextPage(place.get(), drawn.get(), speed, range), speed);
    },
    pullBy(byY: number) {
      'worklet';
      pull.set(pull.get() + byY);
    },
    endPull(speedY: number) {
      'worklet';
      const { height } = page;
      if (!isPulledAway(pull.get() / height, speedY / height)) {
        pull.set(withSpring(0, SETTLE));
        return;
      }
      pull.set(
        withTiming(
          Math.sign(pull.get()) * height,
          { duration: LEAVE_MS },
          // Otherwise a finger has caught it again.
          (isOver) => {
            if (isOver) scheduleOnRN(onLeave);
          },
        ),
      );
    },
    /** A second finger has come: both enlarge the picture. */
    stay() {
      'worklet';
      pull.set(withSpring(0, SETTLE));
      turnTo(place.get());
    },
  };
}

export type Paging = ReturnType<typeof usePaging>;
