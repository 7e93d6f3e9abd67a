import { useEffect, useReducer } from 'react';

import { useNetworkStore } from '../../../store/networkStore';
import { refreshLastSeen, useOnlineStore } from '../../../sync/presence';
import { useIsOnline } from '../list/useIsOnline';
import type { Peer } from './usePeer';

const REFRESH_MS = 30_000;

type PeerStatus = { isOnline: boolean; lastSeenAt?: string };

/** Whether the other person is here or when they were, as far as they show it. */
export function usePeerStatus(peer: Peer | null): PeerStatus {
  const {
    userId = null,
    canSeeOnline = false,
    canSeeLastSeen = false,
  } = peer ?? {};
  const isOnline = useIsOnline(userId);
  const entry = useOnlineStore((state) => state.byUser[userId ?? '']);
  const backOnlineAt = useNetworkStore((state) => state.backOnlineAt);
  // What was "just now" is a minute ago, also when there is no news.
  const [, tellAnew] = useReducer((times: number) => times + 1, 0);

  const isShown = canSeeOnline || canSeeLastSeen;
  useEffect(() => {
    if (!userId || !isShown) return;
    const refresh = () => {
      tellAnew();
      // The header keeps what it knows.
      void refreshLastSeen(userId).catch(() => undefined);
    };
    refresh();
    const timer = setInterval(refresh, REFRESH_MS);
    return () => clearInterval(timer);
  }, [userId, isShown, backOnlineAt]);

  return {
    isOnline: isOnline && canSeeOnline,
    lastSeenAt: canSeeLastSeen ? entry?.lastSeenAt : undefined,
  };
}
