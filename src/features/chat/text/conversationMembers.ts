import { answerOf } from '../../../services/serverAnswer';
import { supabase } from '../../../services/supabase';
import { name, nullable, rowShape, text } from '../../../utils/rowShape';
import type { MemberSuggestion } from './mentions';

const memberRow = rowShape('conversation member', { user_id: text });
const profileRow = rowShape('member profile', {
  id: text,
  username: nullable(text),
  display_name: nullable(name),
});

/** Whom a message in this chat can mention: everybody else with a username. */
export async function listMentionableMembers(
  conversationId: string,
  selfUserId: string | null,
): Promise<MemberSuggestion[]> {
  const members = memberRow.readAll(
    answerOf(
      await supabase
        .from('conversation_members')
        .select('user_id')
        .eq('conversation_id', conversationId),
    ),
  );
  const ids = members
    .map((member) => member.user_id)
    .filter((id) => id !== selfUserId);
  if (ids.length === 0) return [];
  const profiles = profileRow.readAll(
    answerOf(
      await supabase
        .from('profiles')
        .select('id, username, display_name')
        .in('id', ids),
    ),
  );
  return profiles.flatMap(({ id, username, display_name }) =>
    username ? [{ id, username, displayName: display_name ?? username }] : [],
  );
}
