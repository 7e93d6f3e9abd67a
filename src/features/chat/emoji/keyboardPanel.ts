import { useSyncExternalStore } from 'react';
import { Keyboard, Platform } from 'react-native';

import { spacing } from '../../../theme/tokens';

export const HAS_SCREEN_KEYBOARD = Platform.OS !== 'web';

const LOWEST = 240;
const BEFORE_ANY_KEYBOARD = 300;

let keyboardHeight = BEFORE_ANY_KEYBOARD;

// From the start on: a panel has to fit the keyboard that it takes the place of.
Keyboard.addListener('keyboardDidShow', ({ endCoordinates }) => {
  if (endCoordinates.height > 0) keyboardHeight = endCoordinates.height;
});

/** The height of everything that stands where the system's keyboard was. */
export const keyboardPanelHeight = (): number =>
  Math.max(LOWEST, keyboardHeight - spacing.md + spacing.xs);

function subscribe(listener: () => void) {
  const subscription = Keyboard.addListener('keyboardDidShow', listener);
  return () => subscription.remove();
}

export const useKeyboardPanelHeight = (): number =>
  useSyncExternalStore(subscribe, keyboardPanelHeight);
