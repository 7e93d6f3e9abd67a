import type { GroupMember } from '../../database/records';
import { t } from '../../i18n';
import { openContact } from '../../services/openConversation';
import { askFirst, showFailure } from '../../store/dialogs';
import { refreshGroupMembers } from '../../sync/groupMembers';
import { useReachPerson } from '../people/useReachPerson';
import { openSafetyCheck } from '../security/openSafetyCheck';
import {
  removeGroupMember,
  setGroupMemberRole,
  transferGroupOwnership,
} from './groupService';
import type { MemberAction } from './memberActions';

/** Does what was chosen for a member of the group. */
export function useMemberActions(groupId: string) {
  const { openChat } = useReachPerson();

  async function change(
    work: () => Promise<void>,
    failure: 'couldNotComplete' | 'couldNotTransfer' = 'couldNotComplete',
  ) {
    try {
      await work();
      await refreshGroupMembers(groupId).catch(() => undefined); // Told anyway.
    } catch (error) {
      showFailure(t('groupInfo', failure), error);
    }
  }

  return (action: MemberAction, member: GroupMember): void => {
    const { userId, displayName: name, avatarUrl } = member;
    switch (action) {
      case 'message':
        return void openChat({ id: userId, name, avatarUrl });
      case 'view':
        return openContact(userId);
      case 'verify':
        return void openSafetyCheck({ id: userId, name });
      case 'admin':
      case 'dismiss': {
        const role = action === 'admin' ? 'admin' : 'member';
        return void change(() => setGroupMemberRole(groupId, userId, role));
      }
      case 'owner':
        return askFirst({
          title: t('groupInfo', 'makeOwnerQuestion'),
          body: t('groupInfo', 'makeOwnerBody', { name }),
          yes: t('groupInfo', 'makeOwnerConfirm'),
          onYes: () =>
            void change(
              () => transferGroupOwnership(groupId, userId),
              'couldNotTransfer',
            ),
        });
      case 'remove':
        return askFirst({
          title: t('groupInfo', 'removeQuestion', { name }),
          body: '',
          yes: t('contactInfo', 'remove'),
          onYes: () => void change(() => removeGroupMember(groupId, userId)),
        });
    }
  };
}
