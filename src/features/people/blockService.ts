import { create } from 'zustand';

import { findDirectChat } from '../../database/dao/conversationsDao';
import { hidePresence } from '../../services/presenceChannels';
import { answerOf } from '../../services/serverAnswer';
import { requireUserId, signedInUserId } from '../../services/signedInUser';
import { onSignOut } from '../../services/signOutHooks';
import { supabase } from '../../services/supabase';
import { name, nullable, rowShape, text } from '../../utils/rowShape';

export type BlockedUser = {
  id: string;
  username: string;
  displayName: string;
  avatarUrl: string | null;
  blockedAt: string;
};

/** Whom the user blocked, as far as the server has said. */
export const useKnownBlocks = create<Record<string, boolean>>()(() => ({}));
onSignOut(() => useKnownBlocks.setState({}, true));

/** An answer that comes after a sign-out says nothing about the next user. */
function note(ownUserId: string, blocks: Record<string, boolean>): void {
  if (signedInUserId() === ownUserId) useKnownBlocks.setState(blocks);
}

let changes = 0;

/** What a block means for messages and calls is the server's to do. */
export async function blockUser(userId: string): Promise<void> {
  const ownUserId = requireUserId();
  answerOf(
    await supabase
      .from('blocked_users')
      .insert({ blocker_id: ownUserId, blocked_id: userId }),
  );
  changes += 1;
  note(ownUserId, { [userId]: true });
  const chat = await findDirectChat(userId).catch(() => null);
  if (chat !== null) hidePresence(chat);
}

export async function unblockUser(userId: string): Promise<void> {
  const ownUserId = requireUserId();
  answerOf(
    await supabase
      .from('blocked_users')
      .delete()
      .eq('blocker_id', ownUserId)
      .eq('blocked_id', userId),
  );
  changes += 1;
  note(ownUserId, { [userId]: false });
}

/** Asks the server whether the user blocked them. */
export async function learnBlock(userId: string): Promise<void> {
  const ownUserId = requireUserId();
  const before = changes;
  const answer = await supabase
    .from('blocked_users')
    .select('blocked_id')
    .eq('blocker_id', ownUserId)
    .eq('blocked_id', userId);
  const isBlocked = answerOf(answer).length > 0;
  // One that was set meanwhile is newer than the answer.
  if (before === changes) note(ownUserId, { [userId]: isBlocked });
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
  const ownUserId = requireUserId();
  const before = changes;
  const answer = await supabase
    .from('blocked_users')
    .select(
      'blocked_id, created_at, profiles!blocked_users_blocked_id_fkey(username, display_name, avatar_url)',
    )
    .order('created_at', { ascending: false })
    .retry(false);
  const rows = blockedRow.readAll(answerOf(answer));
  if (before === changes)
    note(
      ownUserId,
      Object.fromEntries(rows.map(({ blocked_id }) => [blocked_id, true])),
    );
  return rows.map(({ blocked_id, created_at, profiles }) => ({
    id: blocked_id,
    username: profiles?.username ?? '',
    displayName: profiles?.display_name ?? '',
    avatarUrl: profiles?.avatar_url ?? null,
    blockedAt: created_at,
  }));
}
