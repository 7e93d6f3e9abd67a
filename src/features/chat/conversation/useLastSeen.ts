import { useEffect } from 'react';

import { refreshLastSeen } from '../../../sync/presence';
import type { Peer } from './usePeer';

const REFRESH_MS = 30_000;

/** Asks for as long as the other person lets it be seen. */
export function useLastSeen({
  userId,
  canSeeOnline,
  canSeeLastSeen,
}: Peer): void {
  const isShown = canSeeOnline || canSeeLastSeen;
  useEffect(() => {
    if (!userId || !isShown) return;
    const refresh = () =>
      // The header keeps what it knows.
      void refreshLastSeen(userId).catch(() => undefined);
    refresh();
    const timer = setInterval(refresh, REFRESH_MS);
    return () => clearInterval(timer);
  }, [userId, isShown]);
}
