import { keyValueStore } from '../../../platform/keyValueStore';
import { scopedKey } from '../../../services/accountSlots';
import { serverNow } from '../../../services/serverClock';
import { signedInUserId } from '../../../services/signedInUser';
import { onSignOut } from '../../../services/signOutHooks';

/**
 * What a status is to become when its composer is gone. "awaited": it may stand
 * there as it was meant, or its author learns that it doesn't. "changed": what
 * stands there may be an earlier version, so it goes and they learn of it.
 * "unwanted": it goes without a word.
 */
type Fate = 'awaited' | 'changed' | 'unwanted';

export type NotedStatus = { id: string; fate: Fate; notedAt: string };

type Notes = { userId: string; statuses: NotedStatus[] };

const KEY = scopedKey('ovu_unsettled_statuses');

/** Lie in composers that are still open. */
const inHand = new Set<string>();
onSignOut(() => inHand.clear());

function read(userId: string): NotedStatus[] {
  const text = keyValueStore.getItem(KEY);
  if (text === null) return [];
  const notes = JSON.parse(text) as Notes;
  // Somebody else may have been signed out of this slot.
  return notes.userId === userId ? notes.statuses : [];
}

function change(userId: string, id: string, noted: NotedStatus[]): void {
  if (signedInUserId() !== userId) return;
  try {
    const others = read(userId).filter((status) => status.id !== id);
    const notes: Notes = { userId, statuses: [...others, ...noted] };
    if (notes.statuses.length === 0) keyValueStore.removeItem(KEY);
    else keyValueStore.setItem(KEY, JSON.stringify(notes));
  } catch (error) {
    console.warn('[Status] Could not note what is being shared:', error);
  }
}

/** Outlives the application; only the next one sees to it while it is in hand. */
export function noteStatus(userId: string, id: string, fate: Fate): void {
  inHand.add(id);
  change(userId, id, [{ id, fate, notedAt: serverNow().toISOString() }]);
}

export function forgetStatus(userId: string, id: string): void {
  inHand.delete(id);
  change(userId, id, []);
}

export const letGoOfStatus = (id: string): void => void inHand.delete(id);

/** Those that nobody has in hand any more. */
export const unsettledStatuses = (userId: string): NotedStatus[] =>
  read(userId).filter(({ id }) => !inHand.has(id));
