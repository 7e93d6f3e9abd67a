import { useLayoutEffect } from 'react';

/** By then a window that closes has given the focus back. */
const GIVEN_BACK_MS = 100;

function focusWhereSeen(this: HTMLElement): void {
  const { left, top, width, height } = this.getBoundingClientRect();
  const seen = document.elementFromPoint(left + width / 2, top + height / 2);
  if (this.contains(seen))
    HTMLElement.prototype.focus.call(this, { preventScroll: true });
}

let openWindows = 0;
/** What led to the first of them. */
let firstOpener: Element | null = null;

/** The choice that opened a second window went with the first. */
function findLostFocus(): void {
  const isLost = openWindows === 0 && document.activeElement === document.body;
  if (isLost && firstOpener instanceof HTMLElement)
    focusWhereSeen.call(firstOpener);
}

/**
 * A window gives the focus back to what opened it, and browsers scroll there. In
 * a list that may be the row of something else by now, far away.
 */
export function useQuietReturn(isOpen: boolean): void {
  useLayoutEffect(() => {
    if (!isOpen) return;
    if (openWindows === 0) firstOpener = document.activeElement;
    openWindows += 1;
    return () => {
      openWindows -= 1;
      setTimeout(findLostFocus, GIVEN_BACK_MS);
    };
  }, [isOpen]);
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
