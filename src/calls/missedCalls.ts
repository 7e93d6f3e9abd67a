import {
  countMissedCalls,
  getMissedCalls,
} from '../database/dao/callHistoryDao';
import { readSyncState, writeSyncState } from '../database/dao/syncStateDao';
import { onCallsChanged } from '../services/callChanges';
import { serverNow } from '../services/serverClock';
import { useUnreadBadgeStore } from '../store/unreadBadgeStore';
import { coalesced } from '../utils/coalesced';

/** When the person last looked at the list of calls. */
const SEEN_AT_KEY = 'calls_seen_at';

async function noteSeen(): Promise<string> {
  const now = serverNow().toISOString();
  // The phone knows the server's time to half a second: less than a call needs
  // to get here.
  const newest = (await getMissedCalls())[0]?.startedAt ?? now;
  const seenAt = newest > now ? newest : now;
  await writeSyncState(SEEN_AT_KEY, seenAt);
  return seenAt;
}

let isListSeen = false;

const countAnew = coalesced(async () => {
  // A new phone learns of all earlier calls; their owner knows of them.
  const known = isListSeen ? null : await readSyncState(SEEN_AT_KEY);
  const missed = await countMissedCalls(known ?? (await noteSeen()));
  useUnreadBadgeStore.getState().setMissedCalls(missed);
});

/** Counts anew how many calls were missed since the person last looked. */
export const refreshMissedCallsBadge = (): Promise<void> =>
  countAnew().catch(() => undefined); // The next call counts them all.

/** For the list of calls, while it can be seen. Returns what ends it. */
export function seeMissedCalls(): () => void {
  isListSeen = true;
  void refreshMissedCallsBadge();
  return () => {
    isListSeen = false;
  };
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
