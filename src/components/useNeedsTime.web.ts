import { useSyncExternalStore } from 'react';

function subscribe(listener: () => void) {
  addEventListener('focusin', listener);
  addEventListener('focusout', listener);
  return () => {
    removeEventListener('focusin', listener);
    removeEventListener('focusout', listener);
  };
}

/** Browsers don't tell of screen readers, but show the focus of whoever needs it. */
export const useNeedsTime = (): boolean =>
  useSyncExternalStore(
    subscribe,
    () =>
      document.activeElement?.matches(':focus-visible:not(input, textarea)') ??
      false,
  );
