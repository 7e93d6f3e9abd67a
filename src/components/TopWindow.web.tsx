import { useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';

import type { TopWindowProps } from './TopWindow.types';
import { useBackOverWindow } from './useBackOverWindow';
import { useStableCallback } from './useStableCallback';

/** What a page can hear, wherever it lies. */
const HEARD = ['keydown', 'keyup', 'paste', 'dragover', 'drop'];

function makePlace(): HTMLElement {
  const place = document.createElement('div');
  place.tabIndex = -1;
  place.ariaModal = 'true';
  place.role = 'dialog';
  // Above the windows of sheets and dialogs.
  place.style.cssText =
    'position: fixed; inset: 0; z-index: 10000; display: flex; outline: none';
  return place;
}

function cover(place: HTMLElement, onBack: () => void): () => void {
  const focused = document.activeElement;
  const below = [...document.body.children].filter(
    (element) => element instanceof HTMLElement && !element.inert,
  ) as HTMLElement[];
  document.body.append(place);
  for (const element of below) element.inert = true;
  place.focus();

  // What listens to the whole page would hear the keys all the same.
  const keep = (event: Event) => {
    event.stopPropagation();
    const isEscape = event instanceof KeyboardEvent && event.key === 'Escape';
    if (isEscape && event.type === 'keyup') onBack();
  };
  const hold = (event: Event) => {
    if (event.target instanceof Node && place.contains(event.target)) return;
    event.stopImmediatePropagation();
    place.focus();
  };
  for (const name of HEARD) {
    place.addEventListener(name, keep);
    window.addEventListener(name, hold, { capture: true });
  }
  return () => {
    for (const name of HEARD)
      window.removeEventListener(name, hold, { capture: true });
    for (const element of below) element.inert = false;
    place.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  };
}

export function TopWindow({ onBack, children }: TopWindowProps) {
  const [place] = useState(makePlace);
  const back = useStableCallback(onBack);
  useLayoutEffect(() => cover(place, back), [place, back]);
  useBackOverWindow(true, onBack);
  return createPortal(children, place);
}
