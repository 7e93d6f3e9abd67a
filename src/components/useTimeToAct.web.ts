import { useSyncExternalStore } from 'react';

function subscribe(listener: () => void) {
  addEventListener('focusin', listener);
  addEventListener('focusout', listener);
  return () => {
    removeEventListener('focusin', listener);
    removeEventListener('focusout', listener);
  };
}

const isFocusShown = () =>
  document.activeElement?.matches(':focus-visible:not(input, textarea)') ??
  false;

/** Browsers don't tell of screen readers, but show the focus of whoever needs it. */
export const useTimeToAct = (usualMs: number): number | null =>
  useSyncExternalStore(subscribe, isFocusShown) ? null : usualMs;
