import { useEffect, useState } from 'react';

/** True some time after the component was first drawn; null for never. */
export function useLater(ms: number | null): boolean {
  const [isOver, setIsOver] = useState(false);
  const isNow = ms !== null && ms <= 0;
  useEffect(() => {
    if (ms === null || ms <= 0) return;
    const timer = setTimeout(() => setIsOver(true), ms);
    return () => clearTimeout(timer);
  }, [ms]);
  return isOver || isNow;
}
