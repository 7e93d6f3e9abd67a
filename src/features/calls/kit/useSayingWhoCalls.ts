import { useEffect } from 'react';

import { sayAloud } from '../../../platform/sayAloud';

/** By then the name is known under which the person has saved them. */
const SAID_AFTER_MS = 500;

/** Nothing that has the focus leads to who it is. */
export function useSayingWhoCalls(words: string): void {
  useEffect(() => {
    if (!words) return;
    const timer = setTimeout(sayAloud, SAID_AFTER_MS, words);
    return () => clearTimeout(timer);
  }, [words]);
}
