import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useMemo } from 'react';

import { useGroupMembers } from '../../components/useGroupMembers';
import type {
  Conversation,
  GroupMember,
  GroupRole,
  Membership,
} from '../../database/records';
import { t } from '../../i18n';
import { showToast } from '../../store/toasts';
import { refreshGroupMembers } from '../../sync/groupMembers';
import { useChatListStore } from '../chat/list/chatListStore';
import { atOnce } from '../chat/openChat/afterOpening';
import { useConversation } from '../chat/openChat/useConversation';
import { inOrder } from './memberActions';

export type GroupInfo = {
  id: string;
  ownUserId: string;
  name: string;
  photo: string | null;
  /** Null for the moment until this phone has looked it up. */
  conversation: Conversation | null;
  isMuted: boolean;
  membership: Membership;
  members: GroupMember[];
  /** False while nobody knows who is in the group. */
  isLoaded: boolean;
  ownRole: GroupRole | null;
  /** Whether the user may change the group. */
  isAdmin: boolean;
};

/** A group as this phone knows it, and as it changes. */
export function useGroupInfo(id: string, ownUserId: string): GroupInfo {
  const chat = useConversation({ id, ownUserId }, atOnce);
  const listed = useChatListStore(({ chats }) =>
    chats.find((each) => each.id === id),
  );
  const { members, isLoaded } = useGroupMembers(id);
  const { conversation, isMuted, membership: read } = chat;
  const membership = read ?? 'in';

  const isIn = membership === 'in';
  useFocusEffect(
    useCallback(() => {
      if (!isIn) return;
      refreshGroupMembers(id).catch(() =>
        showToast(t('groupInfo', 'refreshFailed'), 'error'),
      );
    }, [id, isIn]),
  );

  const ownRole = isIn
    ? (members.find(({ userId }) => userId === ownUserId)?.role ?? null)
    : null;
  return {
    id,
    ownUserId,
    name: (conversation ?? listed)?.title?.trim() || t('groupInfo', 'group'),
    photo: (conversation ?? listed)?.avatarUrl || null,
    conversation,
    isMuted,
    membership,
    members: useMemo(() => inOrder(members, ownUserId), [members, ownUserId]),
    isLoaded,
    ownRole,
    isAdmin: ownRole === 'owner' || ownRole === 'admin',
  };
}
