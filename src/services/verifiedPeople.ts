import { create } from 'zustand';

import { batched } from '../utils/batched';
import { whenCalm } from './chatOpening';
import { supabase } from './supabase';
import { isAppInFront, onAppInFront } from './visibleChat';

/** An answer holds that long: rows of lists come and go while somebody scrolls. */
const GOOD_MS = 30_000;
/** What stays in sight is asked for anew this often. */
const RENEWAL_MS = 600_000;

/** Whose identity was checked, as far as this phone has heard. */
const useVerifiedIds = create<ReadonlySet<string>>()(() => new Set());
const heardAt = new Map<string, number>();

type Badge = { id: string; verified_at: string | null };

/** Of profiles that were read for something else, too. */
export function noteBadges(profiles: readonly Badge[] | null): void {
  const known = useVerifiedIds.getState();
  const ids = new Set(known);
  for (const { id, verified_at } of profiles ?? []) {
    heardAt.set(id, Date.now());
    if (verified_at) ids.add(id);
    else ids.delete(id);
  }
  const isSame =
    ids.size === known.size && [...ids].every((id) => known.has(id));
  if (!isSame) useVerifiedIds.setState(ids, true);
}

const ask = batched<true>(async (userIds) => {
  const { data } = await supabase
    .from('profiles')
    .select('id, verified_at')
    .in('id', userIds);
  // Accounts that have ended have no badge either.
  const gone = data && userIds.map((id) => ({ id, verified_at: null }));
  noteBadges(gone && [...gone, ...(data as Badge[])]);
  return new Map();
}, whenCalm);

export function askForBadges(userIds: Iterable<string>): void {
  const due = Date.now() - GOOD_MS;
  for (const userId of userIds)
    if ((heardAt.get(userId) ?? -Infinity) <= due) void ask(userId);
}

/** How many badges of each person are on the screen. */
const inSight = new Map<string, number>();
let stopRenewing: (() => void) | undefined;

function renew(): void {
  if (isAppInFront()) askForBadges(inSight.keys());
}

function startRenewing(): () => void {
  const timer = setInterval(renew, RENEWAL_MS);
  const stop = onAppInFront(renew);
  return () => {
    clearInterval(timer);
    stop();
  };
}

/** Keeps the answer new until the returned function is called. */
export function followBadge(userId: string): () => void {
  inSight.set(userId, (inSight.get(userId) ?? 0) + 1);
  stopRenewing ??= startRenewing();
  askForBadges([userId]);
  return () => {
    const others = (inSight.get(userId) ?? 1) - 1;
    if (others > 0) inSight.set(userId, others);
    else inSight.delete(userId);
    if (inSight.size > 0) return;
    stopRenewing?.();
    stopRenewing = undefined;
  };
}

/** False until somebody has said so. */
export const useHasBadge = (userId: string | null | undefined): boolean =>
  useVerifiedIds((ids) => Boolean(userId) && ids.has(userId ?? ''));
