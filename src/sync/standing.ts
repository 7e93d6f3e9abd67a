import { readSyncState, writeSyncState } from '../database/dao/syncStateDao';
import { onSignOut } from '../services/signOutHooks';
import { sameData } from '../utils/sameData';

const KEY = 'standings';
const MOST = 200;

/** How this account and a person stand to each other, which the server decides. */
export type Standing = {
  /** One of the contacts. */
  isContact: boolean;
  canSeeOnline: boolean;
  canSeeLastSeen: boolean;
};

let known = new Map<string, Standing>();
onSignOut(() => known.clear());

/** Before a chat can be opened, whose first frame needs them. */
export async function loadStandings(): Promise<void> {
  const noted = JSON.parse((await readSyncState(KEY)) ?? '[]');
  known = new Map(noted as [string, Standing][]);
}

/** As the server said last: a chat opens as it is going to look. */
export const lastStanding = (userId: string): Standing | undefined =>
  known.get(userId);

export async function noteStanding(
  userId: string,
  standing: Standing,
): Promise<void> {
  if (sameData(known.get(userId), standing)) return;
  known.delete(userId);
  known.set(userId, standing);
  for (const oldest of known.keys()) {
    if (known.size <= MOST) break;
    known.delete(oldest);
  }
  await writeSyncState(KEY, JSON.stringify([...known]));
}
