import { useLayoutEffect } from 'react';

/**
 * A window gives the focus back to what opened it, and browsers scroll there. In
 * a list that may be the row of something else by now, far away.
 */
export function useQuietReturn(isOpen: boolean): void {
  useLayoutEffect(() => {
    const opener = document.activeElement;
    if (!isOpen || !(opener instanceof HTMLElement)) return;
    opener.focus = () => {
      Reflect.deleteProperty(opener, 'focus');
      const { top, bottom } = opener.getBoundingClientRect();
      if (bottom > 0 && top < window.innerHeight)
        opener.focus({ preventScroll: true });
    };
  }, [isOpen]);
}
