import { useEffect, useReducer } from 'react';

import { serverNow } from '../../../services/serverClock';
import { useNetworkStore } from '../../../store/networkStore';
import {
  isEntryOnline,
  ONLINE_WINDOW_MS,
  useOnlineStore,
} from '../../../sync/presence';

/** Ends by itself: that somebody has left is announced to nobody. */
export function useIsOnline(userId: string | null): boolean {
  const entry = useOnlineStore((state) => state.byUser[userId ?? '']);
  // Without a connection nobody can be known to be there.
  const canKnow = useNetworkStore((state) => state.isConnected !== false);
  const [, lookAgain] = useReducer((times: number) => times + 1, 0);
  const isOnline = isEntryOnline(entry);
  const seenAt = entry?.online ? undefined : entry?.serverSeenAt;

  useEffect(() => {
    if (!isOnline || seenAt === undefined) return;
    const left = Date.parse(seenAt) + ONLINE_WINDOW_MS - serverNow().getTime();
    const timer = setTimeout(lookAgain, left);
    return () => clearTimeout(timer);
  }, [isOnline, seenAt]);
  return isOnline && canKnow;
}
