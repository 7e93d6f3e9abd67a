import { useEffect, useState } from 'react';

import { getGroupMembers, type GroupMember } from '../../sync/groupMembers';

const NOBODY: GroupMember[] = [];

/** Who is in the group, as far as is known; follows every change. */
export function useGroupMembers(conversationId: string | null): {
  members: GroupMember[];
  /** False until somebody has answered once. */
  isLoaded: boolean;
} {
  const [loaded, setLoaded] = useState<{
    conversationId: string;
    members: GroupMember[];
  }>();
  useEffect(() => {
    if (conversationId === null) return;
    let isWanted = true;
    getGroupMembers(conversationId).then(
      (members) => {
        if (isWanted) setLoaded({ conversationId, members });
      },
      () => undefined,
    );
    return () => {
      isWanted = false;
    };
  }, [conversationId]);
  const isLoaded =
    loaded !== undefined && loaded.conversationId === conversationId;
  return { members: isLoaded ? loaded.members : NOBODY, isLoaded };
}
