import { useCallback, useEffect, useState } from 'react';

import { steadyClock } from '../../platform/steadyClock';

/**
 * Seconds left, and the function that starts anew. Counts by the clock, so that
 * time spent in another application passes too.
 */
export function useCountdown(
  initial = 0,
): [left: number, start: (seconds: number) => void] {
  const [endsAt, setEndsAt] = useState(
    () => steadyClock.now() + initial * 1_000,
  );
  const [now, setNow] = useState(steadyClock.now);
  const left = Math.max(0, Math.ceil((endsAt - now) / 1_000));
  const running = left > 0;

  useEffect(() => {
    if (!running) return;
    const timer = setInterval(() => setNow(steadyClock.now()), 250);
    return () => clearInterval(timer);
  }, [running]);

  const start = useCallback((seconds: number) => {
    const begun = steadyClock.now();
    setNow(begun);
    setEndsAt(begun + seconds * 1_000);
  }, []);
  return [left, start];
}
