import { useLayoutEffect } from 'react';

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
    // For good: the next window may open before this one has closed.
    if (isOpen && opener instanceof HTMLButtonElement)
      opener.focus = focusWhereSeen;
  }, [isOpen]);
}
