import { answerOf } from '../../services/serverAnswer';
import { requireUserId } from '../../services/signedInUser';
import { supabase } from '../../services/supabase';
import { name, nullable, rowShape, text } from '../../utils/rowShape';

export type BlockedUser = {
  id: string;
  username: string;
  displayName: string;
  avatarUrl: string | null;
  blockedAt: string;
};

/** What a block means for messages, calls and presence is the server's to do. */
export async function blockUser(userId: string): Promise<void> {
  answerOf(
    await supabase
      .from('blocked_users')
      .insert({ blocker_id: requireUserId(), blocked_id: userId }),
  );
}

export async function unblockUser(userId: string): Promise<void> {
  answerOf(
    await supabase
      .from('blocked_users')
      .delete()
      .eq('blocker_id', requireUserId())
      .eq('blocked_id', userId),
  );
}

/** Whether the signed-in person blocked them. */
export async function isBlocked(userId: string): Promise<boolean> {
  const answer = await supabase
    .from('blocked_users')
    .select('blocked_id')
    .eq('blocker_id', requireUserId())
    .eq('blocked_id', userId);
  return answerOf(answer).length > 0;
}

const blockedRow = rowShape('blocked person', {
  blocked_id: text,
  created_at: text,
  profiles: rowShape('profile', {
    username: nullable(text),
    display_name: nullable(name),
    avatar_url: nullable(text),
  }).read,
});

/** The latest first. */
export async function getBlockedUsers(): Promise<BlockedUser[]> {
  const answer = await supabase
    .from('blocked_users')
    .select(
      'blocked_id, created_at, profiles!blocked_users_blocked_id_fkey(username, display_name, avatar_url)',
    )
    .order('created_at', { ascending: false });
  return blockedRow
    .readAll(answerOf(answer))
    .map(({ blocked_id, created_at, profiles }) => ({
      id: blocked_id,
      username: profiles?.username ?? '',
      displayName: profiles?.display_name ?? '',
      avatarUrl: profiles?.avatar_url ?? null,
      blockedAt: created_at,
    }));
}
