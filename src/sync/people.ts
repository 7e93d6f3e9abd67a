import {
  listUnknownPeople,
  listUnknownWriters,
  upsertProfilesLocal,
} from '../database/dao/profilesDao';
import { remoteProfile } from '../services/backendRows';
import { answerOf } from '../services/serverAnswer';
import { requireStill, requireUserId } from '../services/signedInUser';
import { onSignOut } from '../services/signOutHooks';
import { supabase } from '../services/supabase';
import { noteBadges } from '../services/verifiedPeople';
import { batched } from '../utils/batched';
import { idChunksOf } from '../utils/chunksOf';

/** Their accounts have ended, so that nobody is asked again and again. */
const gone = new Set<string>();

async function learn(userIds: string[]): Promise<void> {
  const ownUserId = requireUserId();
  for (const ids of idChunksOf(userIds)) {
    const rows = answerOf(
      await supabase.from('profiles').select('*').in('id', ids),
    );
    requireStill(ownUserId);
    noteBadges(rows);
    const profiles = remoteProfile.readAll(rows);
    await upsertProfilesLocal(profiles);
    const found = new Set(profiles.map(({ id }) => id));
    for (const id of ids) if (!found.has(id)) gone.add(id);
  }
}

/** Learns what people are called whom this phone has not met yet. */
export const meetPeople = async (userIds: string[]): Promise<void> =>
  learn(await listUnknownPeople(userIds.filter((id) => !gone.has(id))));

/** The same for all who have written in any chat, also before they left it. */
export const meetWriters = async () =>
  meetPeople(await listUnknownWriters(requireUserId()));

/** Their names and pictures here are as new as this sign-in, or this start. */
const fresh = new Set<string>();
onSignOut(() => fresh.clear());

const renew = batched<true>(async (userIds) => {
  await learn(userIds);
  for (const id of userIds) fresh.add(id);
  return new Map<string, true>();
});

/**
 * Learns once of each person what they are called and look like now. Waits only
 * for those whom this phone has not met. Never fails.
 */
export async function renewPeople(userIds: string[]): Promise<void> {
  const renewed = userIds.filter((id) => !fresh.has(id)).map(renew);
  const unknown = await listUnknownPeople(userIds).catch(() => []);
  if (unknown.length > 0) await Promise.all(renewed);
}
