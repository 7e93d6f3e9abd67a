import type { TextInputKeyPressEvent } from 'react-native';

export type DeskKeyboard = {
  /** Somebody who can write at once, since no keyboard has to come up first. */
  isThere: () => boolean;
  /** Enter sends there, and begins a new line together with Shift. */
  sends: (press: TextInputKeyPressEvent) => boolean;
};
