import {
  listUnknownPeople,
  upsertProfilesLocal,
} from '../database/dao/profilesDao';
import { remoteProfile } from '../services/backendRows';
import { answerOf } from '../services/serverAnswer';
import { requireStill, requireUserId } from '../services/signedInUser';
import { supabase } from '../services/supabase';
import { chunksOf } from '../utils/chunksOf';

/** More ids than this make an address that servers refuse. */
const PEOPLE_A_CALL = 100;

/** Learns what people are called whom this phone has not met yet. */
export async function meetPeople(userIds: string[]): Promise<void> {
  const ownUserId = requireUserId();
  const unknown = await listUnknownPeople(userIds);
  for (const ids of chunksOf(unknown, PEOPLE_A_CALL)) {
    const rows = answerOf(
      await supabase.from('profiles').select('*').in('id', ids),
    );
    requireStill(ownUserId);
    await upsertProfilesLocal(remoteProfile.readAll(rows));
  }
}
