import { useLayoutEffect } from 'react';

/** By then a window that closes has given the focus back. */
const GIVEN_BACK_MS = 100;

function focusWhereSeen(this: HTMLElement): void {
  const { left, top, width, height } = this.getBoundingClientRect();
  const seen = document.elementFromPoint(left + width / 2, top + height / 2);
  if (this.contains(seen))
    HTMLElement.prototype.focus.call(this, { preventScroll: true });
}

/**
 * A window gives the focus back to what opened it, and browsers scroll there. In
 * a list that may be the row of something else by now, far away.
 */
export function useQuietReturn(isOpen: boolean): void {
  useLayoutEffect(() => {
    const opener = document.activeElement;
    if (!isOpen || !(opener instanceof HTMLElement)) return;
    // For good: the next window may open before this one has closed.
    if (opener instanceof HTMLButtonElement) {
      opener.focus = focusWhereSeen;
      return;
    }
    // A field is given the focus by others, too: not while it is given back alone.
    return () => {
      opener.focus = focusWhereSeen;
      setTimeout(() => Reflect.deleteProperty(opener, 'focus'), GIVEN_BACK_MS);
    };
  }, [isOpen]);
}
