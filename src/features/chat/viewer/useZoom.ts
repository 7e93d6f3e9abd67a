/*
 * Turns pinches, double taps and one-finger moves into the scale and offset of the picture in
 * view. The pose lives in shared values that the gesture worklets read and write, while ./zoom
 * does the arithmetic. A pinch works from what it held at its start, and a double tap springs
 * straight to a resting pose. Moving with one finger is left to the caller, who calls grab, then
 * moveBy for each step, then letGo.
 */
import { useCallback } from 'react';
import { Gesture } from 'react-native-gesture-handler';
import {
  cancelAnimation,
  useSharedValue,
  withDecay,
  withSpring,
  type SharedValue,
} from 'react-native-reanimated';

import {
  doubleTapped,
  fitted,
  pinched,
  reachOf,
  rubber,
  settled,
  type Pose,
  type Size,
  WHOLE,
  within,
} from './zoom';

export const SETTLE = { damping: 20, stiffness: 220, mass: 0.6 };
/**
 * Lower than the library's usual 0.998, so a glide stops sooner.
 */
const GLIDE = 0.996;
const DOUBLE_TAP_MS = 250;

/**
 * Enlarges the picture in view, and moves what is enlarged. `isEnabled`: off for
 * what can't be enlarged.
 */
export function useZoom(page: Size, isEnabled: boolean) {
  /** The size of the picture in view, once it is known. */
  const picture = useSharedValue<Size | null>(null);
  const scale = useSharedValue(1);
  const x = useSharedValue(0);
  const y = useSharedValue(0);
  /** Where fingers have drawn it, beyond any limit. */
  const drawn = useSharedValue({ x: 0, y: 0 });
  const isPinching = useSharedValue(false);
  const held = useSharedValue({ pose: WHOLE, at: { x: 0, y: 0 } });

  function pose(): Pose {
    'worklet';
    return { scale: scale.get(), x: x.get(), y: y.get() };
  }
  // `drawn` takes the target at once, while the three springs are still on their way.
  function rest(at: Pose): void {
    'worklet';
    scale.set(withSpring(at.scale, SETTLE));
    x.set(withSpring(at.x, SETTLE));
    y.set(withSpring(at.y, SETTLE));
    drawn.set({ x: at.x, y: at.y });
  }
  function fromMiddle(left: number, top: number) {
    'worklet';
    return { x: left - page.width / 2, y: top - page.height / 2 };
  }
  // Inside the limit it runs on with the finger's speed and stops at the edge. Outside, the speed
  // is ignored: at 310 with a limit of 300 it springs back to 300.
  function glide(value: SharedValue<number>, speed: number, limit: number) {
    'worklet';
    const nearest = within(value.get(), limit);
    value.set(
      nearest === value.get()
        ? withDecay({
            velocity: speed,
            deceleration: GLIDE,
            clamp: [-limit, limit],
          })
        : withSpring(nearest, SETTLE),
    );
  }

  const pinch = Gesture.Pinch()
    .enabled(isEnabled)
    .onStart(({ focalX, focalY }) => {
      // Stopped before the pose is read, or a running spring or glide would write over what the
      // pinch sets.
      for (const value of [scale, x, y]) cancelAnimation(value);
      isPinching.set(true);
      // `factor` counts from the start of the pinch, so updates build on this pose and not on the
      // last one.
      held.set({ pose: pose(), at: fromMiddle(focalX, focalY) });
    })
    .onUpdate(({ focalX, focalY, scale: factor, numberOfPointers }) => {
      // With one finger lifted, the other is the middle of both.
      if (numberOfPointers < 2) return;
      const fingers = fromMiddle(focalX, focalY);
      const next = pinched(held.get().pose, held.get().at, fingers, factor);
      scale.set(next.scale);
      x.set(next.x);
      y.set(next.y);
    })
    .onFinalize(() => {
      // Finalizing also follows a pinch that never started; without this check it would cut off a
      // running glide.
      if (!isPinching.get()) return;
      isPinching.set(false);
      rest(settled(pose(), fitted(picture.get(), page), page));
    });

  const doubleTap = Gesture.Tap()
    .enabled(isEnabled)
    .numberOfTaps(2)
    .maxDuration(DOUBLE_TAP_MS)
    .onEnd((tap, isDone) => {
      if (!isDone) return;
      const shown = fitted(picture.get(), page);
      rest(doubleTapped(pose(), fromMiddle(tap.x, tap.y), shown, page));
    });

  const showSize = useCallback(
    (size: Size | null) => picture.set(size),
    [picture],
  );

  return {
    showSize,
    scale,
    x,
    y,
    isPinching,
    pinch,
    doubleTap,
    /** At once: another picture comes into view. */
    showWhole() {
      for (const value of [x, y]) value.set(0);
      scale.set(1);
    },
    grab() {
      'worklet';
      for (const value of [x, y]) cancelAnimation(value);
      // Needed before the first moveBy, whose steps add to `drawn`, not to what is shown.
      drawn.set({ x: x.get(), y: y.get() });
    },
    moveBy(byX: number, byY: number) {
      'worklet';
      // Adding to the undamped place keeps the way back exact: with a reach of 300, 290 + 40 shows
      // 310, and 40 back shows 290 again.
      const to = { x: drawn.get().x + byX, y: drawn.get().y + byY };
      const reach = reachOf(fitted(picture.get(), page), page, scale.get());
      drawn.set(to);
      x.set(rubber(to.x, reach.x));
      y.set(rubber(to.y, reach.y));
    },
    letGo(speedX: number, speedY: number) {
      'worklet';
      const reach = reachOf(fitted(picture.get(), page), page, scale.get());
      glide(x, speedX, reach.x);
      glide(y, speedY, reach.y);
    },
  };
}

export type Zoom = ReturnType<typeof useZoom>;
