import { useCallback, useEffect, useRef, useState } from 'react';
import {
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

import { useTimeToAct } from '../../../components/useTimeToAct';

const SHOWN_MS = 5_000;
const FADE_IN_MS = 160;
const FADE_OUT_MS = 260;
/** For somebody who waits for it. */
const QUICK_FADE_OUT_MS = 200;

/** The buttons over a picture: they go when nobody has used them for a while. */
export function useFadingControls(mayHide: boolean) {
  const timeToAct = useTimeToAct(SHOWN_MS);
  const shownMs = mayHide ? timeToAct : null;
  const [areShown, setAreShown] = useState(true);
  const opacity = useSharedValue(1);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const hide = useCallback(
    (duration: number) => {
      clearTimeout(timer.current);
      opacity.set(
        withTiming(0, { duration }, (isFinished) => {
          if (isFinished) scheduleOnRN(setAreShown, false);
        }),
      );
    },
    [opacity],
  );
  const show = useCallback(() => {
    clearTimeout(timer.current);
    opacity.set(withTiming(1, { duration: FADE_IN_MS }));
    setAreShown(true);
    if (shownMs !== null)
      timer.current = setTimeout(hide, shownMs, FADE_OUT_MS);
  }, [opacity, hide, shownMs]);

  useEffect(() => {
    timer.current = setTimeout(show, 0);
    return () => clearTimeout(timer.current);
  }, [show]);

  const faded = useAnimatedStyle(() => ({
    opacity: opacity.get(),
    // Out of the way of fingers, keyboards and screen readers.
    display: opacity.get() === 0 ? 'none' : 'flex',
  }));
  return {
    areShown,
    faded,
    show,
    toggle: () => (areShown && mayHide ? hide(QUICK_FADE_OUT_MS) : show()),
  };
}
