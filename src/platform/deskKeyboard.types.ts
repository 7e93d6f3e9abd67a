import type { RefObject } from 'react';
import type { TextInputKeyPressEvent, View } from 'react-native';

export type DeskKeyboard = {
  /** Somebody who can write at once, since no keyboard has to come up first. */
  isThere: () => boolean;
  /** Tab moves the focus right now, past things and not to write in them. */
  isStepping: () => boolean;
  /** Enter sends there, and begins a new line together with Shift. */
  sends: (press: TextInputKeyPressEvent) => boolean;
  /** Among lines one above the other: -1 for the line above, 1 for the one below. */
  steps: (press: TextInputKeyPressEvent) => -1 | 0 | 1;
  /** Until what it returns is called: -1 for the arrow to the left, 1 to the right. */
  onArrow: (handle: (sideways: -1 | 1) => void) => () => void;
  /** Each key, by its name, while the window with this view lies on top. */
  onKeyIn: (
    view: RefObject<View | null>,
    handle: (key: string) => void,
  ) => () => void;
};
