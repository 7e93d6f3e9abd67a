import { useEffect } from 'react';

import {
  type GroupMember,
  useGroupMembersStore,
  watchGroupMembers,
} from '../sync/groupMembers';

const NOBODY: GroupMember[] = [];

/** Who is in the group, as far as is known; follows every change. */
export function useGroupMembers(conversationId: string | null): {
  members: GroupMember[];
  /** False until somebody has answered once. */
  isLoaded: boolean;
} {
  const members = useGroupMembersStore((groups) =>
    conversationId === null ? undefined : groups[conversationId],
  );
  useEffect(
    () =>
      conversationId === null ? undefined : watchGroupMembers(conversationId),
    [conversationId],
  );
  return { members: members ?? NOBODY, isLoaded: members !== undefined };
}
