import {
  readSyncState,
  writeSyncState,
} from '../../../database/dao/syncStateDao';
import type { FetchLimits } from '../../../media/fetchFile';
import { MOST_HISTORY_BYTES } from '../../../media/historyBundle';

const DAY_MS = 86_400_000;

const keyOf = (senderId: string) => `old_chats_of:${senderId}`;

/** How much of somebody's old chats has come by itself today. */
async function readFetched(senderId: string, today: number): Promise<number> {
  const noted = await readSyncState(keyOf(senderId));
  const [day, bytes] = (noted ?? '').split(' ').map(Number);
  return day === today ? (bytes ?? 0) : 0;
}

async function fetchWithin(
  senderId: string,
  byteSize: number,
  fetch: (limits: FetchLimits) => Promise<void>,
): Promise<void> {
  const today = Math.floor(Date.now() / DAY_MS);
  const before = await readFetched(senderId, today);
  const mostBytes = MOST_HISTORY_BYTES - before;
  // Of what claims to be larger than any old chat nothing is fetched.
  const isOne = byteSize <= MOST_HISTORY_BYTES;
  if (isOne && (mostBytes <= 0 || byteSize > mostBytes)) return;
  let bytes = before;
  try {
    await fetch({ mostBytes, onFetched: (count) => void (bytes += count) });
  } finally {
    if (bytes > before)
      await writeSyncState(keyOf(senderId), `${today} ${bytes}`);
  }
}

/** By person, the last that was asked for. */
const last = new Map<string, Promise<void>>();

/**
 * Fetches an old chat that nobody has tapped. One whole comes from each person in a
 * day, whatever their cards say of its size; the others wait for a tap. One after
 * another, as the cards may lie in many chats.
 */
export function withinAllowance(
  ...wanted: Parameters<typeof fetchWithin>
): Promise<void> {
  const [senderId] = wanted;
  const before = last.get(senderId) ?? Promise.resolve();
  const fetched = before.then(() => fetchWithin(...wanted));
  last.set(
    senderId,
    fetched.catch(() => undefined),
  );
  return fetched;
}
