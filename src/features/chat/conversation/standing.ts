import { keyValueStore } from '../../../platform/keyValueStore';
import { scopedKey } from '../../../services/accountSlots';
import { onSignOut } from '../../../services/signOutHooks';
import { sameData } from '../../../utils/sameData';

const KEY = scopedKey('ovu_standings');
const MOST = 200;

/** How this account and a person stand to each other, which the server decides. */
export type Standing = {
  /** One of the contacts. */
  isContact: boolean;
  canSeeOnline: boolean;
  canSeeLastSeen: boolean;
};

let known: Map<string, Standing> | null = null;

function all(): Map<string, Standing> {
  if (known) return known;
  try {
    known = new Map(
      JSON.parse(keyValueStore.getItem(KEY) ?? '[]') as [string, Standing][],
    );
  } catch {
    known = new Map();
  }
  return known;
}

/** As the server said last: a chat opens as it is going to look. */
export const lastStanding = (userId: string): Standing | undefined =>
  all().get(userId);

export function noteStanding(userId: string, standing: Standing): void {
  const standings = all();
  if (sameData(standings.get(userId), standing)) return;
  standings.delete(userId);
  standings.set(userId, standing);
  for (const oldest of standings.keys()) {
    if (standings.size <= MOST) break;
    standings.delete(oldest);
  }
  keyValueStore.setItem(KEY, JSON.stringify([...standings]));
}

onSignOut(() => {
  known = null;
  keyValueStore.removeItem(KEY);
});
