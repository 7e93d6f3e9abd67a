import type { SheetOption } from '../../components/OptionsSheet';
import { sortByName } from '../../i18n/names';
import { t } from '../../i18n';
import type { GroupMember, GroupRole } from '../../sync/groupMembers';
import { firstWord } from '../../utils/firstWord';

export type MemberAction =
  'message' | 'view' | 'verify' | 'admin' | 'dismiss' | 'owner' | 'remove';

const RANKS: Record<GroupRole, number> = { owner: 1, admin: 2, member: 3 };

/** The user first, then who runs the group, then the others. */
export const inOrder = (members: GroupMember[], ownUserId: string) =>
  sortByName(members, ({ displayName }) => displayName, {
    first: ({ userId, role }) => (userId === ownUserId ? 0 : RANKS[role]),
  });

/** What somebody with this role can do with another member. */
export function memberOptions(
  member: GroupMember,
  ownRole: GroupRole | null,
): SheetOption<MemberAction>[] {
  const name = firstWord(member.displayName);
  const isOwner = ownRole === 'owner';
  const isAdmin = isOwner || ownRole === 'admin';
  const options: (SheetOption<MemberAction> | false)[] = [
    {
      key: 'message',
      label: t('people', 'messageName', { name }),
      icon: 'chatbubble-outline',
    },
    {
      key: 'view',
      label: t('groupInfo', 'viewName', { name }),
      icon: 'person-outline',
    },
    {
      key: 'verify',
      label: t('groupInfo', 'verifyCode'),
      icon: 'finger-print-outline',
    },
    isAdmin &&
      member.role === 'member' && {
        key: 'admin',
        label: t('groupInfo', 'makeAdmin'),
        icon: 'shield-checkmark-outline',
      },
    isOwner &&
      member.role === 'admin' && {
        key: 'dismiss',
        label: t('groupInfo', 'dismissAdmin'),
        icon: 'shield-outline',
      },
    isOwner && {
      key: 'owner',
      label: t('groupInfo', 'makeOwner'),
      icon: 'key-outline',
    },
    isAdmin &&
      member.role !== 'owner' && {
        key: 'remove',
        label: t('groupInfo', 'removeName', { name }),
        icon: 'person-remove-outline',
        destructive: true,
      },
  ];
  return options.filter((option) => option !== false);
}
