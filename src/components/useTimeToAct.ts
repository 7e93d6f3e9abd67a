import { useEffect, useState } from 'react';
import { AccessibilityInfo } from 'react-native';

import { appState } from '../platform/appState';

/**
 * How long buttons stay that usually go by themselves. The phone knows who takes
 * longer to reach one, as with a switch or by voice. Null for as long as it takes:
 * a screen reader comes to them one after another.
 */
export function useTimeToAct(usualMs: number): number | null {
  const [hasReader, setHasReader] = useState(false);
  const [ms, setMs] = useState(usualMs);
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
  useEffect(() => {
    const ask = () =>
      void AccessibilityInfo.getRecommendedTimeoutMillis(usualMs).then(setMs);
    ask();
    // People change it in the phone's settings.
    return appState.onChange(ask);
  }, [usualMs]);
  return hasReader ? null : ms;
}
