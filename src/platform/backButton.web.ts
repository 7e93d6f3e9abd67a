import type { OnBackButton } from './backButton.types';

/** What can be closed, the newest last. */
const open: (() => void)[] = [];

type NavigateEvent = Event & { navigationType: string; userInitiated: boolean };
type Navigation = EventTarget & {
  currentEntry: { index: number };
  entries: () => { sameDocument: boolean }[];
};
/** A browser without it leaves the page, whatever lies over it. */
const { navigation } = window as { navigation?: Navigation };

navigation?.addEventListener('navigate', (event) => {
  const { navigationType, userInitiated, cancelable } = event as NavigateEvent;
  const close = open.at(-1);
  if (!close || !cancelable || !userInitiated || navigationType !== 'traverse')
    return;
  event.preventDefault();
  // Not before the browser has given up its own step: whatever closes by going back would
  // go one more.
  setTimeout(close);
});

/** Only a step within the application can be held back. */
function makeSureOfAStep() {
  if (!navigation) return;
  const { index } = navigation.currentEntry;
  if (!navigation.entries()[index - 1]?.sameDocument)
    history.pushState(history.state, '');
}

export const onBackOverWindow: OnBackButton = (handle) => {
  const close = () => handle();
  open.push(close);
  makeSureOfAStep();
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
