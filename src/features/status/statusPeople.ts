import {
  getProfileAvatarsByIds,
  getProfileNamesByIds,
} from '../../database/dao/profilesDao';
import { resolveAvatarUrl } from '../../services/avatarLinks';
import { peekFace } from '../../services/faces';
import { signedInUserId } from '../../services/signedInUser';
import { meetPeople, renewPeople } from '../../sync/people';

const namesAfter =
  (learn: (userIds: string[]) => Promise<void>) =>
  async (userIds: string[]): Promise<Map<string, string>> => {
    const ids = [...new Set(userIds)];
    await learn(ids.filter((id) => id !== signedInUserId()));
    return getProfileNamesByIds(ids);
  };

/** As people are called on this phone. */
export const getNames = namesAfter(renewPeople);

/** The same, asking only for those whom this phone has not met. */
export const getKnownNames = namesAfter(
  (userIds) => meetPeople(userIds).catch(() => undefined), // Asked for again later.
);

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
