import { create } from 'zustand';

import {
  isKnownMember,
  readGroupMembers,
  removeGroupMember,
  replaceGroupMembers,
  storeGroupMember,
} from '../database/dao/groupMembersDao';
import {
  getPhoneContacts,
  type PhoneContact,
} from '../database/dao/phoneContactsDao';
import { upsertProfilesLocal } from '../database/dao/profilesDao';
import type { GroupMember } from '../database/records';
import { type RemoteMember, remoteMember } from '../services/backendRows';
import { onPeopleChanged } from '../services/peopleChanges';
import { RealtimeManager } from '../services/RealtimeManager';
import { answerOf } from '../services/serverAnswer';
import {
  requireStill,
  requireUserId,
  signedInUserId,
} from '../services/signedInUser';
import { onSignOut } from '../services/signOutHooks';
import { supabase } from '../services/supabase';
import { coalesced } from '../utils/coalesced';
import { reuseItems } from '../utils/reuse';
import { name, nullable, type Row, rowShape, text } from '../utils/rowShape';
import { shared } from '../utils/shared';
import { lastWords } from './inBursts';
import { noteDepartures, noteReturns } from './ownMembership';
import { meetPeople } from './people';

export type { GroupMember, GroupRole } from '../database/records';

/** By group, who is in it; absent until somebody has told. */
export const useGroupMembersStore = create<
  Partial<Record<string, GroupMember[]>>
>()(() => ({}));

const profileShape = rowShape('profile', {
  id: text,
  username: nullable(text),
  display_name: nullable(name),
  avatar_url: nullable(text),
});
type MemberProfile = Row<typeof profileShape>;
const memberProfile = rowShape('group member', { profiles: profileShape.read });

/** Counts what was announced: an answer from before it is out of date. */
let changes = 0;

async function readFromServer(conversationId: string): Promise<unknown> {
  const changesBefore = changes;
  const rows = answerOf(
    await supabase
      .from('conversation_members')
      .select(
        `conversation_id, user_id, role, joined_at,
         profiles!inner(id, username, display_name, avatar_url)`,
      )
      .eq('conversation_id', conversationId)
      .order('joined_at')
      .order('user_id')
      // Meanwhile what the phone knows is shown.
      .retry(false),
  );
  return changes === changesBefore ? rows : readFromServer(conversationId);
}

async function askServer(conversationId: string): Promise<void> {
  const userId = requireUserId();
  const isShown = useGroupMembersStore.getState()[conversationId] !== undefined;
  const [rows, contacts] = await Promise.all([
    readFromServer(conversationId),
    isShown ? null : getPhoneContacts(),
  ]);
  requireStill(userId);
  const members = remoteMember.readAll(rows);
  // Whoever is out of the group keeps what was known of it.
  if (members.length === 0) return;
  const profiles = memberProfile
    .readAll(rows)
    .map((row) => row.profiles)
    .filter((profile) => profile !== null);
  if (contacts) showUnstored(conversationId, members, profiles, contacts);
  await upsertProfilesLocal(profiles);
  await replaceGroupMembers(conversationId, members, userId);
}

/** Nobody should have to wait until 200 people are stored. */
function showUnstored(
  conversationId: string,
  members: RemoteMember[],
  profiles: MemberProfile[],
  contacts: PhoneContact[],
): void {
  const roles = new Map(members.map((row) => [row.user_id, row.role]));
  const savedNames = new Map(
    contacts.map(({ userId, name }) => [userId, name.trim()]),
  );
  useGroupMembersStore.setState({
    [conversationId]: profiles.map((profile) => ({
      userId: profile.id,
      role: roles.get(profile.id) ?? 'member',
      username: profile.username ?? '',
      displayName: savedNames.get(profile.id) || (profile.display_name ?? ''),
      avatarUrl: profile.avatar_url,
    })),
  });
}

/** By group, how many look at its members. */
const readers = new Map<string, number>();

const show = coalesced(async () => {
  const userId = signedInUserId();
  if (!userId) return;
  for (const id of readers.keys()) {
    const fresh = await readGroupMembers(id, userId);
    if (signedInUserId() !== userId) return;
    const shown = useGroupMembersStore.getState()[id];
    const members = reuseItems(shown ?? [], fresh, (member) => member.userId);
    if (fresh.length > 0 && members !== shown)
      useGroupMembersStore.setState({ [id]: members });
  }
});

const asking = shared<void>();

/** Asks the server now; whoever looks at the group sees the answer. */
export const refreshGroupMembers = (conversationId: string): Promise<void> =>
  asking(conversationId, async () => {
    await askServer(conversationId);
    await show();
  });

/** Who is in the chat now; without a network, as far as this phone knows. */
export async function getGroupMembers(
  conversationId: string,
): Promise<GroupMember[]> {
  const userId = requireUserId();
  const refusal = await refreshGroupMembers(conversationId).then(
    () => null,
    (error: unknown) => error,
  );
  requireStill(userId);
  const members = await readGroupMembers(conversationId, userId);
  if (refusal && members.length === 0) throw refusal;
  return members;
}

const LOOKED_UP_FOR_MS = 60_000;
/** By chat, when the server was asked whether a stranger is in it. */
const lookedUp = new Map<string, number>();

/** A newcomer may be unknown to this phone; somebody who only says so isn't. */
export async function isInChat(
  conversationId: string,
  userId: string,
): Promise<boolean> {
  if (await isKnownMember(conversationId, userId)) return true;
  const now = performance.now();
  const before = lookedUp.get(conversationId);
  if (before !== undefined && now - before < LOOKED_UP_FOR_MS) return false;
  lookedUp.set(conversationId, now);
  await refreshGroupMembers(conversationId);
  return isKnownMember(conversationId, userId);
}

const report = (error: unknown) =>
  console.warn('[groups] Could not read who is in a group:', error);

/**
 * Keeps the group's members in the store: first as this phone knows them, then as
 * the server says, which is asked once for all who look at the same time.
 */
export function watchGroupMembers(conversationId: string): () => void {
  const others = readers.get(conversationId) ?? 0;
  readers.set(conversationId, others + 1);
  if (others === 0) {
    show().catch(report);
    refreshGroupMembers(conversationId).catch(() => undefined); // Offline.
  }
  return () => {
    const left = (readers.get(conversationId) ?? 1) - 1;
    if (left > 0) readers.set(conversationId, left);
    else readers.delete(conversationId);
  };
}

export type MembershipChange = { member: RemoteMember; hasLeft: boolean };

/**
 * Takes over who came, left or has another role. Of several words about the same
 * person in a group the last counts: somebody may be added and removed without end.
 */
export async function applyMembershipChanges(
  all: MembershipChange[],
): Promise<void> {
  changes += 1;
  const ownUserId = requireUserId();
  const last = lastWords(
    all,
    ({ member }) => `${member.conversation_id} ${member.user_id}`,
  );
  const own = { left: [] as string[], joined: [] as string[] };
  const met: string[] = [];
  for (const { member, hasLeft } of last) {
    const { conversation_id: conversationId, user_id: userId } = member;
    if (userId === ownUserId)
      own[hasLeft ? 'left' : 'joined'].push(conversationId);
    if (!hasLeft) {
      await storeGroupMember(conversationId, member, ownUserId);
      met.push(userId);
    } else if (userId !== ownUserId)
      await removeGroupMember(conversationId, userId);
  }
  await noteDepartures(own.left);
  if (own.joined.length > 0) await noteReturns(own.joined);
  if (met.length > 0) await meetPeople(met);
  await show();
}

onPeopleChanged(() => void show().catch(report));
RealtimeManager.onJoined(() => {
  for (const id of readers.keys())
    refreshGroupMembers(id).catch(() => undefined); // Joins again.
});
onSignOut(() => {
  readers.clear();
  lookedUp.clear();
  useGroupMembersStore.setState({}, true);
});
