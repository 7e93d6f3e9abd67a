import type { RemoteMember } from '../../services/backendRows';
import { getDatabase } from '../client';
import type { GroupMember } from '../records';
import { findDirectChat } from './conversationsDao';
import { IS_OUT } from './membershipDao';
import { personName } from './personName';

/** Otherwise there is only the user's own row, for their marks on the chat. */
const isKnown = (ownUserId: string) => `EXISTS (
  SELECT 1 FROM conversation_members AS known
  WHERE known.conversation_id = ?1
    AND (known.role = 'owner' OR known.user_id <> ${ownUserId}))`;

/** In the order in which they came. Empty while nobody has told. */
export async function readGroupMembers(
  conversationId: string,
  ownUserId: string,
): Promise<GroupMember[]> {
  const db = await getDatabase();
  return db.getAllAsync<GroupMember>(
    `SELECT member.user_id AS userId, member.role, profile.username,
       ${personName('member.user_id')} AS displayName,
       profile.avatar_url AS avatarUrl
     FROM conversation_members AS member
     JOIN profiles AS profile ON profile.id = member.user_id
     WHERE member.conversation_id = ?1 AND ${isKnown('?2')}
       AND NOT (member.user_id = ?2 AND ${IS_OUT('?1')})
     ORDER BY member.joined_at, member.user_id`,
    [conversationId, ownUserId],
  );
}

/** As far as this phone knows, in groups and direct chats. */
export async function isKnownMember(
  conversationId: string,
  userId: string,
): Promise<boolean> {
  const db = await getDatabase();
  const row = await db.getFirstAsync(
    `SELECT 1 FROM conversations WHERE id = ?1 AND peer_user_id = ?2
     UNION ALL
     SELECT 1 FROM conversation_members
     WHERE conversation_id = ?1 AND user_id = ?2`,
    [conversationId, userId],
  );
  return row !== null;
}

/** Where the user meets this person: in their direct chat, else in a group. */
export async function findSharedChat(userId: string): Promise<string | null> {
  const direct = await findDirectChat(userId);
  if (direct !== null) return direct;
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ id: string }>(
    `SELECT id FROM conversations
     JOIN conversation_members ON conversation_id = id AND user_id = ?
     WHERE kind = 'group' AND NOT ${IS_OUT('id')}`,
    [userId],
  );
  return row?.id ?? null;
}

const STORE = `INSERT INTO conversation_members
    (conversation_id, user_id, role, joined_at)
  SELECT ?1, value ->> 'user_id', value ->> 'role', value ->> 'joined_at'
  FROM json_each(?2) WHERE true`;
const MERGE = `ON CONFLICT (conversation_id, user_id) DO UPDATE SET
    role = excluded.role, joined_at = excluded.joined_at
  WHERE role <> excluded.role OR joined_at <> excluded.joined_at`;

/** Everybody who is in the group now. The user's own marks stay. */
export async function replaceGroupMembers(
  conversationId: string,
  members: RemoteMember[],
  ownUserId: string,
): Promise<void> {
  const db = await getDatabase();
  const values = [conversationId, JSON.stringify(members)];
  await db.withTransactionAsync(async (tx) => {
    await tx.runAsync(`${STORE} ${MERGE}`, values);
    await tx.runAsync(
      `DELETE FROM conversation_members
       WHERE conversation_id = ?1 AND user_id <> ?3
         AND user_id NOT IN (SELECT value ->> 'user_id' FROM json_each(?2))`,
      [...values, ownUserId],
    );
  });
}

/** One who came, or whose role changed. Nothing for groups never looked at. */
export async function storeGroupMember(
  conversationId: string,
  member: RemoteMember,
  ownUserId: string,
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(`${STORE} AND ${isKnown('?3')} ${MERGE}`, [
    conversationId,
    JSON.stringify([member]),
    ownUserId,
  ]);
}

/** Whoever stays behind alone owns the group, even before the server says so. */
export async function removeGroupMember(
  conversationId: string,
  userId: string,
): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync(async (tx) => {
    const { changes } = await tx.runAsync(
      'DELETE FROM conversation_members WHERE conversation_id = ? AND user_id = ?',
      [conversationId, userId],
    );
    if (changes > 0)
      await tx.runAsync(
        `UPDATE conversation_members SET role = 'owner'
         WHERE conversation_id = ?1 AND 1 = (
           SELECT COUNT(*) FROM conversation_members WHERE conversation_id = ?1)`,
        [conversationId],
      );
  });
}
