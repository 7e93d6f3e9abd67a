import { useRouter } from 'expo-router';
import { memo, useCallback, useState } from 'react';
import {
  ActivityIndicator,
  FlatList,
  StyleSheet,
  Text,
  View,
} from 'react-native';

import { Card } from '../../components/Card';
import { Icon } from '../../components/Icon';
import { OptionsSheet } from '../../components/OptionsSheet';
import { PressableRow } from '../../components/PressableRow';
import { SectionHeader } from '../../components/SectionHeader';
import type { GroupMember } from '../../database/records';
import { useTranslation } from '../../i18n';
import { useTheme } from '../../theme/ThemeProvider';
import { layout, spacing, typeStyles } from '../../theme/tokens';
import { PersonRow } from '../people/PersonRow';
import { memberOptions } from './memberActions';
import { RolePill } from './RolePill';
import type { GroupInfo } from './useGroupInfo';
import { useMemberActions } from './useMemberActions';

const AVATAR = 44;
/** As many as a screen shows. */
const FIRST = 6;

/** Who is in the group. A press on somebody offers what can be done with them. */
export function MemberList({ group }: { group: GroupInfo }) {
  const { t } = useTranslation();
  const { members, isLoaded, ownUserId, isAdmin } = group;
  const [opened, setOpened] = useState<GroupMember | null>(null);
  // Others may change the role, or take the person out, while the menu is open.
  const chosen = members.find(({ userId }) => userId === opened?.userId);
  const act = useMemberActions(group.id);

  const renderItem = useCallback(
    ({ item }: { item: GroupMember }) => (
      <MemberRow
        member={item}
        isOwn={item.userId === ownUserId}
        onPress={setOpened}
      />
    ),
    [ownUserId],
  );

  return (
    <View>
      <SectionHeader
        title={
          !isLoaded
            ? t('groupInfo', 'members')
            : members.length === 1
              ? t('groupInfo', 'oneMember')
              : t('groupInfo', 'manyMembers', { count: members.length })
        }
      />
      <Card>
        {isAdmin && <AddMembers groupId={group.id} />}
        {isLoaded ? (
          <FlatList
            data={members}
            keyExtractor={({ userId }) => userId}
            renderItem={renderItem}
            initialNumToRender={FIRST}
          />
        ) : (
          <ActivityIndicator style={styles.waiting} />
        )}
      </Card>
      <OptionsSheet
        visible={chosen !== undefined}
        title={chosen?.displayName}
        options={chosen ? memberOptions(chosen, group.ownRole) : []}
        onSelect={(action) => chosen && act(action, chosen)}
        onClose={() => setOpened(null)}
      />
    </View>
  );
}

function AddMembers({ groupId }: { groupId: string }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const router = useRouter();
  return (
    <PressableRow
      aria-label={t('groupInfo', 'addMembersLabel')}
      onPress={() =>
        router.push({
          pathname: '/group/[id]/add-members',
          params: { id: groupId },
        })
      }
      style={styles.add}
    >
      <View style={[styles.disc, { backgroundColor: theme.brand }]}>
        <Icon name="person-add" size={20} color={theme.textInverse} />
      </View>
      <Text style={[typeStyles.chatName, { color: theme.brand }]}>
        {t('nav', 'addMembers')}
      </Text>
    </PressableRow>
  );
}

const MemberRow = memo(function MemberRow(props: {
  member: GroupMember;
  isOwn: boolean;
  onPress: (member: GroupMember) => void;
}) {
  const { t } = useTranslation();
  const { member, isOwn, onPress } = props;
  const { username, displayName, role } = member;
  const name = isOwn ? t('groupInfo', 'you') : displayName;
  return (
    <PersonRow
      testID={`group-member-${username}`}
      name={name}
      avatarName={displayName}
      avatarUrl={member.avatarUrl}
      avatarSize={AVATAR}
      line={username && `@${username}`}
      label={isOwn ? name : `${name}, ${t('groupInfo', role)}`}
      onPress={isOwn ? undefined : () => onPress(member)}
      right={role !== 'member' && <RolePill role={role} />}
    />
  );
});

const styles = StyleSheet.create({
  waiting: { minHeight: layout.rowMinHeight },
  add: {
    minHeight: layout.rowMinHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: layout.screenGutter,
  },
  disc: {
    width: AVATAR,
    height: AVATAR,
    borderRadius: AVATAR / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
