import { countMissedCalls } from '../database/dao/callHistoryDao';
import { readSyncState, writeSyncState } from '../database/dao/syncStateDao';
import { onCallsChanged } from '../services/callChanges';
import { serverNow } from '../services/serverClock';
import { useUnreadBadgeStore } from '../store/unreadBadgeStore';
import { coalesced } from '../utils/coalesced';

/** When the person last looked at the list of calls. */
const SEEN_AT_KEY = 'calls_seen_at';

async function noteSeenNow(): Promise<string> {
  const now = serverNow().toISOString();
  await writeSyncState(SEEN_AT_KEY, now);
  return now;
}

const countAnew = coalesced(async () => {
  // A new phone learns of all earlier calls; their owner knows of them.
  const seenAt = (await readSyncState(SEEN_AT_KEY)) ?? (await noteSeenNow());
  const missed = await countMissedCalls(seenAt);
  useUnreadBadgeStore.getState().setMissedCalls(missed);
});

/** Counts anew how many calls were missed since the person last looked. */
export const refreshMissedCallsBadge = (): Promise<void> =>
  countAnew().catch(() => undefined); // The next call counts them all.

export async function markMissedCallsSeen(): Promise<void> {
  await noteSeenNow();
  await refreshMissedCallsBadge();
}

/** Keeps the count right until the returned function is called. */
export function followMissedCalls(): () => void {
  void refreshMissedCallsBadge();
  const stop = onCallsChanged(() => void refreshMissedCallsBadge());
  return () => {
    stop();
    useUnreadBadgeStore.getState().setMissedCalls(0);
  };
}
