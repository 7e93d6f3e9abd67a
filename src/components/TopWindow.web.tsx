import { useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';

import { forgetHeldFinger } from '../platform/heldFinger';
import type { TopWindowProps } from './TopWindow.types';
import { useBackOverWindow } from './useBackOverWindow';
import { useStableCallback } from './useStableCallback';

const KEYS = ['keydown', 'keyup'] as const;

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
    (element) =>
      element instanceof HTMLElement && element !== place && !element.inert,
  ) as HTMLElement[];
  for (const element of below) element.inert = true;
  place.inert = false;
  place.focus();

  // What listens to the whole page would hear the keys all the same.
  const keep = (event: KeyboardEvent) => {
    event.stopPropagation();
    if (event.type === 'keyup' && event.key === 'Escape') onBack();
  };
  const bring = (event: KeyboardEvent) => {
    if (event.target instanceof Node && place.contains(event.target)) return;
    event.stopImmediatePropagation();
    place.focus();
    place.dispatchEvent(new KeyboardEvent(event.type, event));
  };
  for (const name of KEYS) {
    place.addEventListener(name, keep);
    window.addEventListener(name, bring, { capture: true });
  }
  return () => {
    for (const name of KEYS)
      window.removeEventListener(name, bring, { capture: true });
    for (const element of below) element.inert = false;
    place.inert = true;
    // The last digit opens before the finger is lifted.
    forgetHeldFinger(place.firstElementChild ?? place);
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  };
}

export function TopWindow({ onBack, isLeaving, children }: TopWindowProps) {
  const [place] = useState(makePlace);
  const back = useStableCallback(onBack);
  useLayoutEffect(() => {
    document.body.append(place);
    return () => place.remove();
  }, [place]);
  useLayoutEffect(
    () => (isLeaving ? undefined : cover(place, back)),
    [place, back, isLeaving],
  );
  useBackOverWindow(!isLeaving, onBack);
  return createPortal(children, place);
}
