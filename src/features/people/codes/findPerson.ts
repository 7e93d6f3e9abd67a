import { findLocalProfile } from '../../../database/dao/profilesDao';
import { findByUsername } from '../contactsService';
import type { ProfileMatch } from '../peopleService';

/** Whom a link names. Without the server, whom this phone knows by that name. */
export async function findPerson(
  username: string,
): Promise<ProfileMatch | null> {
  try {
    return await findByUsername(username);
  } catch (error) {
    const known = await findLocalProfile(username);
    if (known) return known;
    throw error;
  }
}
