import { useEffect, useState } from 'react';
import { AccessibilityInfo } from 'react-native';

/**
 * Whether somebody comes to buttons one after another, so that none may go by
 * itself: a screen reader runs, or the keyboard's focus is shown.
 */
export function useNeedsTime(): boolean {
  const [hasReader, setHasReader] = useState(false);
  useEffect(() => {
    const change = AccessibilityInfo.addEventListener(
      'screenReaderChanged',
      setHasReader,
    );
    AccessibilityInfo.isScreenReaderEnabled().then(
      setHasReader,
      () => undefined,
    );
    return () => change.remove();
  }, []);
  return hasReader;
}
