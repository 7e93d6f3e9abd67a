import { useEffect, useRef, type RefObject } from 'react';
import { Platform, type TextInput } from 'react-native';

const LOOK_AGAIN_MS = 50;
const KEYBOARD_RETURNS_MS = 60;

/** Sheets and dialogs on their way out. They still hold the focus. */
let closing = 0;

/** Returns what to call when it has gone. */
export function noteClosing(): () => void {
  closing += 1;
  return () => {
    // What was in use before it gets the focus back first.
    setTimeout(() => {
      closing -= 1;
    }, LOOK_AGAIN_MS);
  };
}

/** Lets the person type into a field as soon as nothing covers it any more. */
export function bringKeyboard(field: RefObject<TextInput | null>): void {
  setTimeout(() => {
    if (closing > 0) return bringKeyboard(field);
    if (!field.current?.isFocused()) return field.current?.focus();
    if (Platform.OS === 'web') return;
    // On a phone, a field that has the focus already brings no keyboard.
    field.current.blur();
    setTimeout(() => field.current?.focus(), KEYBOARD_RETURNS_MS);
  }, LOOK_AGAIN_MS);
}

/** For a field that is there to be typed into, also when a sheet leads to it. */
export function useKeyboardAtOnce(): RefObject<TextInput | null> {
  const field = useRef<TextInput>(null);
  useEffect(() => bringKeyboard(field), []);
  return field;
}
