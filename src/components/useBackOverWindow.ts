import { useEffect } from 'react';

import { onBackOverWindow } from '../platform/backButton';
import { useStableCallback } from './useStableCallback';

let openWindows = 0;

/** Sheets, dialogs and whatever else lies over the page. */
export const isPageCovered = (): boolean => openWindows > 0;

/** Back closes a window that lies over the page, in a browser too. */
export function useBackOverWindow(isOpen: boolean, close: () => void): void {
  const closeNow = useStableCallback(close);
  useEffect(() => {
    if (!isOpen) return;
    openWindows += 1;
    const forget = onBackOverWindow(closeNow);
    return () => {
      openWindows -= 1;
      forget();
    };
  }, [isOpen, closeNow]);
}
