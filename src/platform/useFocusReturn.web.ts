import { useLayoutEffect, useRef } from 'react';

import { deskKeyboard } from './deskKeyboard';

const WINDOW = '[aria-modal=true]';

/** What the person used last, outside of windows, which are gone on return. */
let used: HTMLElement | null = null;
window.addEventListener(
  'focusin',
  ({ target }) => {
    if (target instanceof HTMLElement && !target.closest(WINDOW)) used = target;
  },
  { capture: true },
);

/** On a phone the keyboard would come up with a field. */
const mayHaveFocus = (element: HTMLElement) =>
  deskKeyboard.isThere() || !element.matches('input, textarea');

/** Goes on where the person left the screen. Browsers begin at the top of the page. */
export function useFocusReturn(isInFront: boolean): void {
  const left = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    if (!isInFront) return;
    const isFree = document.activeElement === document.body;
    if (isFree && left.current && mayHaveFocus(left.current))
      left.current.focus({ preventScroll: true });
    return () => {
      left.current = used;
    };
  }, [isInFront]);
}
