import { useEffect, useReducer } from 'react';

import { serverNow } from '../../../services/serverClock';
import { useNetworkStore } from '../../../store/networkStore';
import {
  NEXT_REPORT_MS,
  ONLINE_WINDOW_MS,
  refreshLastSeen,
  useOnlineStore,
} from '../../../sync/presence';
import { useIsOnline } from '../list/useIsOnline';
import { afterOpening } from '../openChat/afterOpening';
import type { Peer } from '../openChat/usePeer';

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
    return afterOpening(() => {
      refresh();
      const timer = setInterval(refresh, REFRESH_MS);
      return () => clearInterval(timer);
    });
  }, [userId, isShown, backOnlineAt]);

  // Asked at any other time, somebody who is here would seem away in between, or
  // the time would stand there of somebody who hides it once they have left.
  const seenAt = entry?.serverSeenAt;
  useEffect(() => {
    if (!userId || !isShown || !seenAt) return;
    const age = serverNow().getTime() - Date.parse(seenAt);
    const timers = [NEXT_REPORT_MS, ONLINE_WINDOW_MS]
      .filter((due) => due >= age)
      .map((due) =>
        setTimeout(() => {
          void refreshLastSeen(userId).catch(() => undefined);
        }, due - age),
      );
    return () => timers.forEach(clearTimeout);
  }, [userId, isShown, seenAt]);

  return {
    isOnline: isOnline && canSeeOnline,
    lastSeenAt: canSeeLastSeen ? entry?.lastSeenAt : undefined,
  };
}
