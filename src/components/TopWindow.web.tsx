import { useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';

import { forgetHeldFinger } from '../platform/heldFinger';
import type { TopWindowProps } from './TopWindow.types';
import { useBackOverWindow } from './useBackOverWindow';
import { useStableCallback } from './useStableCallback';

const KEYS = ['keydown', 'keyup'] as const;

/** Those of sheets and dialogs lie at 9999; the youngest of them is on top. */
const LEVELS = { covered: '9998', withDialogs: '9999', top: '10000' };

function raise(place: HTMLElement, level: keyof typeof LEVELS): void {
  place.style.zIndex = LEVELS[level];
}

function makePlace(): HTMLElement {
  const place = document.createElement('div');
  place.tabIndex = -1;
  place.ariaModal = 'true';
  place.role = 'dialog';
  place.style.cssText =
    'position: fixed; inset: 0; display: flex; outline: none';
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
  const isReached = (target: EventTarget | null) =>
    target instanceof Node &&
    !below.some((element) => element.contains(target)) &&
    target !== document.body;
  const bring = (event: KeyboardEvent) => {
    if (isReached(event.target)) return;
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

export function TopWindow({
  label,
  onBack,
  isLeaving,
  isCovered = false,
  withDialogs = false,
  children,
}: TopWindowProps) {
  const [place] = useState(makePlace);
  const back = useStableCallback(onBack);
  const isInFront = !isLeaving && !isCovered;
  useLayoutEffect(() => {
    document.body.append(place);
    return () => place.remove();
  }, [place]);
  useLayoutEffect(() => {
    place.setAttribute('aria-label', label);
  }, [place, label]);
  useLayoutEffect(() => {
    const level = withDialogs ? 'withDialogs' : 'top';
    raise(place, isCovered ? 'covered' : level);
  }, [place, isCovered, withDialogs]);
  useLayoutEffect(
    () => (isInFront ? cover(place, back) : undefined),
    [place, back, isInFront],
  );
  useBackOverWindow(isInFront, onBack);
  return createPortal(children, place);
}
