import { useEffect, useState } from 'react';

const SECOND = 1_000;

/**
 * Milliseconds that people have been talking. It changes just when the next
 * second is full, so that none is skipped.
 */
export function useCallElapsed(since: number | null): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (since === null) return;
    let timer: ReturnType<typeof setTimeout>;
    const tick = () => {
      const present = Date.now();
      setNow(present);
      const passed = Math.max(0, present - since) % SECOND;
      timer = setTimeout(tick, SECOND - passed);
    };
    tick();
    return () => clearTimeout(timer);
  }, [since]);
  return since === null ? 0 : Math.max(0, now - since);
}
