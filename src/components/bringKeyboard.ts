import { useEffect, useLayoutEffect, useRef, type RefObject } from 'react';
import { Platform, type TextInput } from 'react-native';

const LOOK_AGAIN_MS = 50;
const KEYBOARD_RETURNS_MS = 60;

/** How long after showing a window a phone may need to give it the focus. */
const FOCUS_COMES_MS = 150;

/** Windows that have no focus yet, or still hold it on their way out. */
let unsettled = 0;

/** Returns what to call when the window has come or gone. */
function noteUnsettled(afterMs: number): () => void {
  let isOver = false;
  unsettled += 1;
  return () => {
    if (isOver) return;
    isOver = true;
    setTimeout(() => {
      unsettled -= 1;
    }, afterMs);
  };
}

/** What was in use before it gets the focus back first. */
export const noteClosing = () => noteUnsettled(LOOK_AGAIN_MS);

/**
 * For a window while it is there: Android forgets the wish for a keyboard in one that
 * is only opening. Returns what to call when it is shown.
 */
export function useNoteOpening(isThere: boolean): () => void {
  const shown = useRef<() => void>(undefined);
  useLayoutEffect(() => {
    if (!isThere || Platform.OS === 'web') return;
    const noteShown = noteUnsettled(FOCUS_COMES_MS);
    shown.current = noteShown;
    return noteShown;
  }, [isThere]);
  return () => shown.current?.();
}

/** Lets the person type into a field as soon as nothing covers it any more. */
export function bringKeyboard(field: RefObject<TextInput | null>): void {
  setTimeout(() => {
    if (unsettled > 0) return bringKeyboard(field);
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
