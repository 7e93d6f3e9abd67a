import type { OnBackButton } from './backButton.types';

/** What can be closed, the newest last. */
const open: (() => void)[] = [];

/** A browser without these events leaves the page, whatever lies over it. */
type NavigateEvent = Event & { navigationType: string; userInitiated: boolean };
const { navigation } = window as { navigation?: EventTarget };

navigation?.addEventListener('navigate', (event) => {
  const { navigationType, userInitiated, cancelable } = event as NavigateEvent;
  const close = open.at(-1);
  if (!close || !cancelable || !userInitiated || navigationType !== 'traverse')
    return;
  event.preventDefault();
  close();
});

export const onBackOverWindow: OnBackButton = (handle) => {
  const close = () => handle();
  open.push(close);
  return () => void open.splice(open.indexOf(close), 1);
};

/** At a keyboard, Escape closes what the back button closes on a phone. */
export const onBackButton: OnBackButton = (handle) => {
  const forget = onBackOverWindow(handle);
  const own = open.at(-1);
  const listener = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || open.at(-1) !== own) return;
    event.stopPropagation();
    handle();
  };
  window.addEventListener('keyup', listener, { capture: true });
  return () => {
    forget();
    window.removeEventListener('keyup', listener, { capture: true });
  };
};
