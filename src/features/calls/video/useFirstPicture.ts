import { useCallback, useEffect, useState } from 'react';

/** Not every phone says when it draws. */
const LONGEST_MS = 3_000;

/** A picture takes a while to arrive, and is dark until then. */
export function useFirstPicture(isComing: boolean) {
  // Whoever returns to the call has seen it.
  const [hasArrived, setHasArrived] = useState(isComing);
  useEffect(() => {
    if (!isComing || hasArrived) return;
    const timer = setTimeout(setHasArrived, LONGEST_MS, true);
    return () => clearTimeout(timer);
  }, [isComing, hasArrived]);
  const noteArrival = useCallback(() => setHasArrived(true), []);
  return { hasPicture: isComing && hasArrived, noteArrival };
}
