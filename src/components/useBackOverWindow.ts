import { useEffect } from 'react';

import { onBackOverWindow } from '../platform/backButton';
import { useStableCallback } from './useStableCallback';

/** Back closes a window that lies over the page, in a browser too. */
export function useBackOverWindow(isOpen: boolean, close: () => void): void {
  const closeNow = useStableCallback(close);
  useEffect(
    () => (isOpen ? onBackOverWindow(closeNow) : undefined),
    [isOpen, closeNow],
  );
}
