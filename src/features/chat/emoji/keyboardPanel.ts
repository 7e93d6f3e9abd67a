import { useSyncExternalStore } from 'react';
import { Keyboard, Platform, useWindowDimensions } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { spacing } from '../../../theme/tokens';

export const HAS_SCREEN_KEYBOARD = Platform.OS !== 'web';
/** By then it has come, or doesn't. */
export const KEYBOARD_WAIT_MS = 450;

const LOWEST = 240;
const BEFORE_ANY_KEYBOARD = 300;
/** A chat's name and its field, which stay in view on a phone that lies. */
const ABOVE = 122;
/** Then something of it can be used, however low the window is. */
const LEAST = 120;

let keyboardHeight = BEFORE_ANY_KEYBOARD;

// From the start on: a panel has to fit the keyboard that it takes the place of.
Keyboard.addListener('keyboardDidShow', ({ endCoordinates }) => {
  if (endCoordinates.height > 0) keyboardHeight = endCoordinates.height;
});

const keyboardPanelHeight = (): number =>
  Math.max(LOWEST, keyboardHeight - spacing.md + spacing.xs);

function subscribe(listener: () => void) {
  const subscription = Keyboard.addListener('keyboardDidShow', listener);
  return () => subscription.remove();
}

/** The height of everything that stands where the system's keyboard was. */
export function useKeyboardPanelHeight(): number {
  const { top, bottom } = useSafeAreaInsets();
  const room = useWindowDimensions().height - top - bottom - ABOVE;
  return Math.min(
    useSyncExternalStore(subscribe, keyboardPanelHeight),
    Math.max(LEAST, room),
  );
}
