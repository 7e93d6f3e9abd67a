import { createContext, use, useEffect, useMemo } from 'react';
import { Keyboard } from 'react-native';
import { useReanimatedKeyboardAnimation } from 'react-native-keyboard-controller';
import {
  type SharedValue,
  useDerivedValue,
  useSharedValue,
} from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';

import { useReducedMotion } from '../../../components/useReducedMotion';
import { useStableCallback } from '../../../components/useStableCallback';
import { spacing } from '../../../theme/tokens';
import { KEYBOARD_WAIT_MS } from '../emoji/keyboardPanel';
import { type Slide, slideTo } from './slide';

type Panel = 'emoji' | 'attachments';

type State = {
  /** The panel that is seen, also while it goes. */
  panel: Panel | null;
  /** How much of the messages' room is out of sight, once nothing moves. */
  hidden: number;
};

type Raise = {
  panel: Panel | null;
  height: number;
  /** The keyboard is about to take the panel's place. */
  forKeyboard: boolean;
};

export type ChatLift = {
  state: StoreApi<State>;
  /** How far the field and the messages are raised. */
  raised: SharedValue<number>;
  /** The part of it that a panel does. */
  slide: Slide;
  /** What stands above the keyboard besides the field. */
  aboveKeyboard: SharedValue<number>;
  raise: (to: Raise) => void;
  /** A finger may lower it from now on, or has left it where it was. */
  hold: (isHeld: boolean) => void;
};

const SLIDE_MS = 240;
/** By then nothing moves any more, on slow phones too. */
const AT_REST_MS = 500;

const LiftContext = createContext<ChatLift | null>(null);
export const LiftProvider = LiftContext.Provider;

export function useLift(): ChatLift {
  const lift = use(LiftContext);
  if (!lift) throw new Error('Only an open chat is raised');
  return lift;
}

/** Also while it goes. Nothing is drawn anew for what is open already. */
export const useIsSeen = (panel: Panel, isOpen: boolean): boolean =>
  useStore(useLift().state, (state) => isOpen || state.panel === panel);

/**
 * Raises the field and the messages above the keyboard, and above what stands in
 * its place. All of it is only moved; what a list shows is laid out anew once it
 * rests.
 */
export function useChatLift(): ChatLift {
  const belowField = useSafeAreaInsets().bottom + spacing.md;
  const isMotionReduced = useReducedMotion();
  const keyboard = useReanimatedKeyboardAnimation().height;
  const at = useSharedValue(0);
  const ms = useSharedValue(0);
  const aboveKeyboard = useSharedValue(0);
  const raised = useDerivedValue(() =>
    Math.max(
      at.get(),
      spacing.xs - belowField - keyboard.get() + aboveKeyboard.get(),
    ),
  );
  const slideMs = useStableCallback(() => (isMotionReduced ? 0 : SLIDE_MS));

  const { follow, ...lift } = useMemo(
    () => createLift({ at, ms }, slideMs),
    [at, ms, slideMs],
  );
  useEffect(follow, [follow]);
  const { state, raise, hold } = lift;
  return useMemo(
    () => ({ state, raised, slide: { at, ms }, aboveKeyboard, raise, hold }),
    [state, raised, at, ms, aboveKeyboard, raise, hold],
  );
}

function createLift(slide: Slide, slideMs: () => number) {
  const state = createStore<State>()(() => ({ panel: null, hidden: 0 }));
  const heights = { panel: 0, keyboard: 0 };
  let resting: ReturnType<typeof setTimeout> | undefined;
  let lowering: ReturnType<typeof setTimeout> | undefined;

  function rest(): void {
    clearTimeout(resting);
    const hidden = Math.max(heights.panel, heights.keyboard);
    // What comes back into sight has to be there before.
    if (hidden < state.getState().hidden) state.setState({ hidden });
    else resting = setTimeout(() => state.setState({ hidden }), AT_REST_MS);
  }
  function move(height: number): number {
    // Under the keyboard nobody sees it.
    const duration = heights.keyboard > 0 ? 0 : slideMs();
    heights.panel = height;
    slideTo(slide, height, duration);
    rest();
    return duration;
  }
  function lower(): void {
    const isSliding = move(0) > 0;
    lowering = setTimeout(
      () => state.setState({ panel: null }),
      isSliding ? AT_REST_MS : 0,
    );
  }

  return {
    state,
    raise({ panel, height, forKeyboard }: Raise): void {
      clearTimeout(lowering);
      if (panel) {
        state.setState({ panel });
        move(height);
      } else if (state.getState().panel) {
        if (forKeyboard) lowering = setTimeout(lower, KEYBOARD_WAIT_MS);
        else lower();
      }
    },
    hold(isHeld: boolean): void {
      clearTimeout(resting);
      if (isHeld) state.setState({ hidden: 0 });
      else rest();
    },
    follow() {
      const shown = Keyboard.addListener(
        'keyboardDidShow',
        ({ endCoordinates: { height } }) => {
          heights.keyboard = Math.max(0, height - spacing.md + spacing.xs);
          rest();
        },
      );
      const gone = Keyboard.addListener('keyboardDidHide', () => {
        heights.keyboard = 0;
        rest();
      });
      return () => {
        shown.remove();
        gone.remove();
        clearTimeout(resting);
        clearTimeout(lowering);
      };
    },
  };
}
