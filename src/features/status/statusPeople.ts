import {
  getProfileAvatarsByIds,
  getProfileNamesByIds,
} from '../../database/dao/profilesDao';
import { resolveAvatarUrl } from '../../services/avatarLinks';
import { peekFace } from '../../services/faces';
import { signedInUserId } from '../../services/signedInUser';
import { renewPeople } from '../../sync/people';

/** As people are called on this phone. */
export async function getNames(
  userIds: string[],
): Promise<Map<string, string>> {
  const ids = [...new Set(userIds)];
  await renewPeople(ids.filter((id) => id !== signedInUserId()));
  return getProfileNamesByIds(ids);
}

/**
 * As stored, for a list that shows all of them. It would ask for their links a
 * few at a time, so they are signed here, in one request.
 */
export async function getAvatars(
  userIds: string[],
): Promise<Map<string, string | null>> {
  const avatars = await getProfileAvatarsByIds(userIds);
  for (const avatar of avatars.values())
    if (avatar && peekFace(avatar) === null) void resolveAvatarUrl(avatar);
  return avatars;
}
