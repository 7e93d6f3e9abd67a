import { getProfileNamesByIds } from '../database/dao/profilesDao';
import { answerOf } from '../services/serverAnswer';
import { supabase } from '../services/supabase';
import { name, nullable, rowShape, text } from '../utils/rowShape';

export type GroupRole = 'owner' | 'admin' | 'member';

export type GroupMember = {
  userId: string;
  role: GroupRole;
  username: string;
  /** As the user saved it, else as the person wrote it. */
  displayName: string;
  /** As stored: `Avatar` finds the picture. */
  avatarUrl: string | null;
};

const memberRow = rowShape('group member', {
  user_id: text,
  role: text,
  profiles: rowShape('profile', {
    username: nullable(text),
    display_name: nullable(name),
    avatar_url: nullable(text),
  }).read,
});

/** Who is in the chat now, in the server's order. */
export async function getGroupMembers(
  conversationId: string,
): Promise<GroupMember[]> {
  const rows = memberRow.readAll(
    answerOf(
      await supabase
        .from('conversation_members')
        .select(
          'user_id, role, profiles!inner(username, display_name, avatar_url)',
        )
        .eq('conversation_id', conversationId),
    ),
  );
  const names = await getProfileNamesByIds(rows.map((row) => row.user_id));
  return rows.map(({ user_id: userId, role, profiles }) => ({
    userId,
    role: role as GroupRole,
    username: profiles?.username ?? '',
    displayName: names.get(userId) ?? profiles?.display_name ?? '',
    avatarUrl: profiles?.avatar_url ?? null,
  }));
}
