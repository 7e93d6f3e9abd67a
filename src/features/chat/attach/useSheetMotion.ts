import { useLayoutEffect, useMemo } from 'react';
import { Gesture } from 'react-native-gesture-handler';
import {
  clamp,
  interpolate,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

import { useStableCallback } from '../../../components/useStableCallback';
import { useLift } from '../lift/useChatLift';
import { LIST_TOP, placeAfterDrag, type SheetPlace } from './sheetPlaces';

const SNAP_MS = 240;
const DIMMED = 0.45;

type Options = {
  /** How far down the collapsed sheet stands. */
  drop: number;
  collapsedHeight: number;
  /** How far the field stands above where it is without the sheet. */
  panelHeight: number;
  /** How far down the pictures begin below the options. */
  gridShift: number;
  expanded: boolean;
  canDrag: boolean;
  onSettle: (place: SheetPlace) => void;
};

/** Moves the sheet and all that goes with it, without the script's thread. */
export function useSheetMotion({
  drop,
  panelHeight,
  collapsedHeight,
  gridShift,
  expanded,
  canDrag,
  onSettle,
}: Options) {
  const { slide: field, hold } = useLift();
  const at = useSharedValue(drop);
  const scrollY = useSharedValue(0);
  const wasExpanded = useSharedValue(false);
  const movesSheet = useSharedValue(false);
  const beganAt = useSharedValue(0);
  const last = useSharedValue(0);
  const scrolling = useMemo(() => Gesture.Native(), []);

  useLayoutEffect(() => {
    at.set(expanded ? 0 : drop);
  }, [expanded, drop, at]);

  const lowest = drop + collapsedHeight;
  const settle = useStableCallback((place: SheetPlace) => {
    hold(false);
    onSettle(place);
  });
  function snapTo(place: SheetPlace): void {
    'worklet';
    // The field goes down with it, from where both are.
    if (place === 'closed') return scheduleOnRN(settle, place);
    const to = place === 'expanded' ? 0 : drop;
    if (field.at.get() < panelHeight)
      field.at.set(withTiming(panelHeight, { duration: SNAP_MS }));
    at.set(
      withTiming(to, { duration: SNAP_MS }, (finished) => {
        if (finished) scheduleOnRN(settle, place);
      }),
    );
  }

  const drag = Gesture.Pan()
    .enabled(canDrag)
    .activeOffsetY([-10, 10])
    .failOffsetX([-30, 30])
    .simultaneousWithExternalGesture(scrolling)
    .onBegin(({ y }) => beganAt.set(y))
    .onStart(({ translationY }) => {
      wasExpanded.set(at.get() < 1);
      movesSheet.set(!wasExpanded.get() || beganAt.get() < LIST_TOP);
      last.set(translationY);
      field.ms.set(0);
      if (!wasExpanded.get()) scheduleOnRN(hold, true);
    })
    .onUpdate(({ translationY }) => {
      const step = translationY - last.get();
      last.set(translationY);
      const isAtTop = scrollY.get() <= 0.5;
      if (movesSheet.get() || (isAtTop && (step > 0 || at.get() > 0)))
        at.set(clamp(at.get() + step, 0, lowest));
      const seen = (lowest - at.get()) / collapsedHeight;
      field.at.set(panelHeight * Math.min(1, seen));
    })
    .onEnd(({ velocityY }) => {
      const place = placeAfterDrag({
        wasExpanded: wasExpanded.get(),
        at: at.get(),
        speed: velocityY,
        drop,
        collapsedHeight,
      });
      if (place) snapTo(place);
    });

  /** 0 when expanded, 1 when collapsed or further down. */
  function down(): number {
    'worklet';
    return drop < 1 ? 1 : clamp(at.get() / drop, 0, 1);
  }
  return {
    drag,
    scrolling,
    scrollY,
    snapTo,
    /** For an expanded sheet that goes with the field. */
    fold: () => at.set(withTiming(drop, { duration: SNAP_MS })),
    styles: {
      sheet: useAnimatedStyle(() => ({
        // Further down it goes with all that surrounds it.
        transform: [{ translateY: Math.min(at.get(), drop) }],
      })),
      options: useAnimatedStyle(() => ({
        opacity: interpolate(down(), [0.5, 1], [0, 1], 'clamp'),
      })),
      header: useAnimatedStyle(() => ({
        opacity: interpolate(down(), [0, 0.5], [1, 0], 'clamp'),
      })),
      pictures: useAnimatedStyle(() => ({
        transform: [{ translateY: gridShift * down() }],
      })),
      /** Stays at the lower end of the screen. */
      bottom: useAnimatedStyle(() => ({
        transform: [{ translateY: -Math.min(at.get(), drop) }],
      })),
      severalButton: useAnimatedStyle(() => ({
        opacity: interpolate(down(), [0, 0.5], [1, 0], 'clamp'),
      })),
      backdrop: useAnimatedStyle(() => ({
        opacity: DIMMED * (1 - down()),
      })),
    },
  };
}
