import {
  getGroupMembers,
  useGroupMembersStore,
} from '../../../sync/groupMembers';
import { findPerson } from '../../people/codes/findPerson';

/**
 * The id of a person of the chat, or of anybody: the search for people leaves out
 * whoever blocked the one who asks. `username`: in small letters.
 */
export async function findMentioned(
  username: string,
  conversationId: string,
): Promise<string | null> {
  const members =
    useGroupMembersStore.getState()[conversationId] ??
    (await getGroupMembers(conversationId).catch(() => []));
  const member = members.find(
    (person) => person.username.toLowerCase() === username,
  );
  return member?.userId ?? (await findPerson(username))?.id ?? null;
}
