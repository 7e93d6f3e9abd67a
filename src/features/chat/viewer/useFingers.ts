/*
 * Joins the viewer's gestures into one. When a drag starts it is decided once what the finger
 * holds, and each later move goes to zoom or paging accordingly, until the release is passed to
 * the same side. A pinch or a lock that comes in between takes the hold away. The shared values
 * carry this state between the callbacks, which therefore depend on running in the order begin,
 * start, update, end.
 */
import { Gesture } from 'react-native-gesture-handler';
import { useSharedValue } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

import type { Paging } from './usePaging';
import type { Zoom } from './useZoom';

/** Until then a finger may still want to tap. */
const START = 8;

type Hold = 'nothing' | 'picture' | 'page' | 'pull';

/**
 * One finger moves what is enlarged, or turns the page, or pulls it away; two
 * enlarge. All of it runs without the script's thread.
 */
export function useFingers(
  { pinch, doubleTap, ...zoom }: Zoom,
  paging: Paging,
  onTap: () => void,
) {
  const hold = useSharedValue<Hold>('page');
  const finger = useSharedValue({ x: 0, y: 0 });
  const began = useSharedValue({ x: 0, y: 0 });

  const drag = Gesture.Pan()
    .minDistance(START)
    .averageTouches(true)
    .onBegin(({ absoluteX: x, absoluteY: y }) => {
      // The start handler needs this point to tell across from down.
      began.set({ x, y });
    })
    .onStart(({ translationX: x, translationY: y, ...now }) => {
      // Taking the way already made as the starting point keeps the picture from jumping by it.
      finger.set({ x, y });
      const isPicture = zoom.scale.get() > 1 || zoom.isPinching.get();
      const { x: fromX, y: fromY } = began.get();
      const isAcross =
        Math.abs(now.absoluteX - fromX) > Math.abs(now.absoluteY - fromY);
      // From (100, 200) to (130, 210) is 30 across and 10 down, so the page turns; equal ways
      // pull. An enlarged picture comes before both.
      hold.set(isPicture ? 'picture' : isAcross ? 'page' : 'pull');
      zoom.grab();
      paging.grab();
    })
    .onUpdate(({ translationX: x, translationY: y }) => {
      const { x: fromX, y: fromY } = finger.get();
      // Translations count from the start of the drag, so only the difference is passed on: 12 and
      // then 20 moves by 8.
      finger.set({ x, y });
      const isPinching = zoom.isPinching.get();
      if (isPinching || paging.isLocked.get()) {
        // The hold changes right after, so the page is sent back once and not on every update. A
        // hold of nothing lasts until the next drag.
        const isMoved = hold.get() === 'page' || hold.get() === 'pull';
        if (isMoved) paging.stay();
        hold.set(isPinching ? 'picture' : 'nothing');
      } else if (hold.get() === 'picture') zoom.moveBy(x - fromX, y - fromY);
      else if (hold.get() === 'page') paging.moveBy(x - fromX);
      else if (hold.get() === 'pull') paging.pullBy(y - fromY);
    })
    .onEnd(({ velocityX, velocityY }) => {
      // While two fingers still pinch, the end of the drag must not set the picture gliding.
      if (hold.get() === 'picture') {
        if (!zoom.isPinching.get()) zoom.letGo(velocityX, velocityY);
      } else if (hold.get() === 'page') paging.letGo(velocityX);
      else if (hold.get() === 'pull') paging.endPull(velocityY);
    });

  const tap = Gesture.Tap().onEnd((_, isDone) => {
    if (isDone) scheduleOnRN(onTap);
  });

  // Exclusive makes a single tap wait until a double one is ruled out; Race lets the first group
  // to become active cancel the other.
  return Gesture.Race(
    Gesture.Simultaneous(pinch, drag),
    Gesture.Exclusive(doubleTap, tap),
  );
}
