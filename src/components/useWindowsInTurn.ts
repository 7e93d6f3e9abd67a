import { useEffect, useState } from 'react';

/** An answer may lead to the next question, which is asked a moment later. */
const NEXT_WITHIN_MS = 50;

export type InTurn = {
  /** Off for a window that lies over another one which dims the screen already. */
  dims?: boolean;
  /** It stays as long as that dims the screen, also when its content has gone. */
  lingers?: boolean;
  onGone?: () => void;
};

/**
 * One question may follow another at once. Each has a window of its own, as screen
 * readers only say what a new one is and begin there; the screen behind them stays
 * evenly dim.
 */
export function useWindowsInTurn<Request>(
  current: Request | undefined,
): { request: Request; window: InTurn & { visible: boolean } }[] {
  const [requests, setRequests] = useState<readonly Request[]>([]);
  if (current && !requests.includes(current))
    setRequests([...requests, current]);
  const [isDim, setIsDim] = useState(false);
  if (current && !isDim) setIsDim(true);
  useEffect(() => {
    if (current) return;
    const timer = setTimeout(() => setIsDim(false), NEXT_WITHIN_MS);
    return () => clearTimeout(timer);
  }, [current]);
  return requests.map((request, index) => ({
    request,
    window: {
      visible: request === current,
      dims: index === 0,
      // The last one, too: that below it would be said anew.
      lingers: isDim && (index === 0 || index === requests.length - 1),
      onGone: () => setRequests((all) => all.filter((one) => one !== request)),
    },
  }));
}
