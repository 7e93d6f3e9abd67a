import {
  findNameByUsername,
  getProfileNamesByIds,
} from '../database/dao/profilesDao';
import { useAuthStore } from '../services/authStore';
import { signedInUserId } from '../services/signedInUser';

/** What the system says in a chat, as far as it isn't plain text. */
export type Notice = Partial<
  Record<
    'event' | 'kind' | 'user_name' | 'actor_name' | 'target_username',
    string
  >
> & {
  seconds?: number;
  /** What this phone calls the person, and whether it is its owner. */
  name?: string | null;
  is_own?: boolean;
};

export function readNotice(content: string | null): Notice | null {
  try {
    const notice: unknown = JSON.parse(content ?? '');
    return typeof notice === 'object' ? notice : null;
  } catch {
    return null;
  }
}

const nameOf = async (userId: string) =>
  (await getProfileNamesByIds([userId])).get(userId) ?? null;

/**
 * The server's notices call people by their username. Adds what they are called
 * on this phone, and whether it is its owner.
 */
export async function withNoticeName(
  content: string | null,
  senderId: string,
): Promise<string | null> {
  const notice = readNotice(content);
  const { event, actor_name: actor, target_username: username } = notice ?? {};
  if (!actor && !username) return content;
  // Whoever changes a setting or leaves tells so themselves.
  const isSender = Boolean(actor) || event === 'member_left';
  const isOwn = isSender
    ? senderId === signedInUserId()
    : username === useAuthStore.getState().profile?.username;
  const name = isSender
    ? await nameOf(senderId)
    : await findNameByUsername(username ?? '');
  const named: Notice = { ...notice, name, is_own: isOwn };
  return JSON.stringify(named);
}
