import {
  listUnknownPeople,
  listUnknownWriters,
  upsertProfilesLocal,
} from '../database/dao/profilesDao';
import { remoteProfile } from '../services/backendRows';
import { answerOf } from '../services/serverAnswer';
import { requireStill, requireUserId } from '../services/signedInUser';
import { supabase } from '../services/supabase';
import { idChunksOf } from '../utils/chunksOf';

/** Their accounts have ended, so that nobody is asked again and again. */
const gone = new Set<string>();

/** Learns what people are called whom this phone has not met yet. */
export async function meetPeople(userIds: string[]): Promise<void> {
  const ownUserId = requireUserId();
  const unknown = await listUnknownPeople(
    userIds.filter((id) => !gone.has(id)),
  );
  for (const ids of idChunksOf(unknown)) {
    const rows = answerOf(
      await supabase.from('profiles').select('*').in('id', ids),
    );
    requireStill(ownUserId);
    const profiles = remoteProfile.readAll(rows);
    await upsertProfilesLocal(profiles);
    const found = new Set(profiles.map(({ id }) => id));
    for (const id of ids) if (!found.has(id)) gone.add(id);
  }
}

/** The same for all who have written in any chat, also before they left it. */
export const meetWriters = async () =>
  meetPeople(await listUnknownWriters(requireUserId()));
