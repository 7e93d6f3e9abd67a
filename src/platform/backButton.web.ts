import type { OnBackButton } from './backButton.types';

/** At a keyboard, Escape closes what the back button closes on a phone. */
export const onBackButton: OnBackButton = (handle) => {
  const listener = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    handle();
  };
  window.addEventListener('keydown', listener, { capture: true });
  return () =>
    window.removeEventListener('keydown', listener, { capture: true });
};
