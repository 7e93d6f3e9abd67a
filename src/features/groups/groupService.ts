import { maybeEncryptNewConversation } from '../../crypto/encryptByDefault';
import { SessionKeyService } from '../../crypto/SessionKeyService';
import { readMembership } from '../../database/dao/membershipDao';
import { chatsChanged } from '../../services/chatChanges';
import { answerOf } from '../../services/serverAnswer';
import { requireUserId } from '../../services/signedInUser';
import { supabase } from '../../services/supabase';
import {
  fetchConversation,
  refreshConversation,
} from '../../sync/conversationState';
import type { GroupRole } from '../../sync/groupMembers';
import { noteDepartures } from '../../sync/ownMembership';

export const LONGEST_TITLE = 80;

async function call(procedure: string, values: object): Promise<void> {
  answerOf(await supabase.rpc(procedure, values));
}

/**
 * `request`: the same for every try at the same group, so that one whose answer
 * was lost makes no second group. Answers the group's id.
 */
export async function createGroup(
  title: string,
  memberIds: string[],
  request: string,
): Promise<string> {
  const groupId: string = answerOf(
    await supabase.rpc('create_group_conversation', {
      group_title: title.trim(),
      member_ids: memberIds,
      request,
    }),
  );
  // The group is there, whatever this phone manages to learn of it now.
  try {
    await fetchConversation(groupId);
    await maybeEncryptNewConversation(groupId);
    chatsChanged([groupId]);
  } catch (error) {
    console.warn('[groups] New group not read yet:', error);
  }
  return groupId;
}

export async function addGroupMember(
  groupId: string,
  memberId: string,
): Promise<void> {
  await call('add_group_member', { group_id: groupId, member_id: memberId });
  // So that they can read what was written before they came.
  void SessionKeyService.provisionConversation(groupId);
}

export const removeGroupMember = (groupId: string, memberId: string) =>
  call('remove_group_member', { group_id: groupId, member_id: memberId });

/** The chat stays on the phone, to be read. */
export async function leaveGroup(groupId: string): Promise<void> {
  const leaving = removeGroupMember(groupId, requireUserId());
  await leaving.catch(() => undefined);
  await noteDepartures([groupId]).catch(() => undefined); // Told anyway.
  // Unless somebody has removed the user just now, it failed.
  if ((await readMembership(groupId)) === 'in') await leaving;
}

export const setGroupMemberRole = (
  groupId: string,
  memberId: string,
  role: Exclude<GroupRole, 'owner'>,
) =>
  call('set_group_member_role', {
    group_id: groupId,
    member_id: memberId,
    new_role: role,
  });

export const transferGroupOwnership = (groupId: string, newOwnerId: string) =>
  call('transfer_group_ownership', {
    group_id: groupId,
    new_owner_id: newOwnerId,
  });

/** What isn't given stays; the empty text takes photo or description away. */
export async function updateGroup(
  groupId: string,
  changes: { title?: string; description?: string; avatarUrl?: string },
): Promise<void> {
  await call('update_group', {
    group_id: groupId,
    new_title: changes.title ?? null,
    new_description: changes.description ?? null,
    new_avatar_url: changes.avatarUrl ?? null,
  });
  await refreshConversation(groupId);
}

export async function updateGroupModeration(
  groupId: string,
  changes: { adminsOnlySend?: boolean; slowModeSeconds?: number },
): Promise<void> {
  await call('update_group_moderation', {
    group_id: groupId,
    new_admins_only_send: changes.adminsOnlySend ?? null,
    new_slow_mode_seconds: changes.slowModeSeconds ?? null,
  });
  await refreshConversation(groupId);
}
