import { useRouter } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { ActionTile } from '../../components/ActionTile';
import { Icon } from '../../components/Icon';
import { PhotoButton } from '../../components/PhotoButton';
import { PhotoSourceSheet } from '../../components/PhotoSourceSheet';
import { Pressable } from '../../components/Pressable';
import { t, useTranslation } from '../../i18n';
import { useTheme } from '../../theme/ThemeProvider';
import { nameStyle, spacing, typography } from '../../theme/tokens';
import { startGroupCall } from '../calls/rooms/openRoom';
import { GroupTextEditor } from './GroupTextEditor';
import type { GroupInfo } from './useGroupInfo';
import { useGroupMute } from './useGroupMute';
import { useGroupPhoto } from './useGroupPhoto';

const PHOTO = 108;

/** Picture and name, for admins to change, and what is done most often. */
export function GroupHead({ group }: { group: GroupInfo }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const router = useRouter();
  const { id, name, isAdmin, membership } = group;
  const { isMuted, toggleMute } = useGroupMute(group);

  return (
    <View style={styles.head}>
      <GroupPhoto group={group} />
      <GroupName name={name} group={group} />
      <Text
        style={[
          styles.subtitle,
          { color: theme.textSecondary, fontSize: typography.sizeSm },
        ]}
      >
        {subtitleOf(group)}
      </Text>
      {membership === 'in' && (
        <View style={styles.tiles}>
          <ActionTile
            icon="call-outline"
            label={t('groupInfo', 'audio')}
            color={theme.brand}
            onPress={() => void startGroupCall(id, 'audio', name)}
          />
          <ActionTile
            icon="videocam-outline"
            label={t('people', 'video')}
            color={theme.brand}
            onPress={() => void startGroupCall(id, 'video', name)}
          />
          {isAdmin && (
            <ActionTile
              icon="person-add-outline"
              label={t('groupInfo', 'add')}
              color={theme.brand}
              onPress={() =>
                router.push({
                  pathname: '/group/[id]/add-members',
                  params: { id },
                })
              }
            />
          )}
          <ActionTile
            icon={
              isMuted ? 'notifications-off-outline' : 'notifications-outline'
            }
            label={t('groupInfo', isMuted ? 'unmute' : 'mute')}
            color={theme.brand}
            onPress={toggleMute}
          />
        </View>
      )}
    </View>
  );
}

function subtitleOf({ membership, isLoaded, members }: GroupInfo): string {
  if (membership === 'left') return t('bubble', 'youLeft');
  if (membership === 'removed') return t('bubble', 'youRemoved');
  if (!isLoaded) return t('groupInfo', 'subtitleLoading');
  const count = members.length;
  return count === 1
    ? t('groupInfo', 'subtitleOne')
    : t('groupInfo', 'subtitleMany', { count });
}

function GroupPhoto({ group }: { group: GroupInfo }) {
  const { t } = useTranslation();
  const { name, photo, isAdmin } = group;
  const { isBusy, change } = useGroupPhoto(group.id);
  const [isChoosing, setIsChoosing] = useState(false);
  return (
    <>
      <PhotoButton
        testID="group-info-photo"
        size={PHOTO}
        name={name}
        photo={photo}
        label={t('groupInfo', isAdmin ? 'changePhoto' : 'photo')}
        isBusy={isBusy}
        onPress={isAdmin ? () => setIsChoosing(true) : undefined}
      />
      <PhotoSourceSheet
        visible={isChoosing}
        title={t('groupInfo', 'photo')}
        canRemove={photo !== null}
        onClose={() => setIsChoosing(false)}
        onChoose={(source) => void change(source)}
      />
    </>
  );
}

function GroupName({ name, group }: { name: string; group: GroupInfo }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const [isEditing, setIsEditing] = useState(false);
  const text = (
    <Text
      role="heading"
      numberOfLines={2}
      style={[
        styles.name,
        nameStyle(name, 'bold', -0.3),
        { color: theme.textPrimary, fontSize: typography.sizeXl },
      ]}
    >
      {name}
    </Text>
  );
  if (!group.isAdmin) return <View style={styles.nameRow}>{text}</View>;
  return (
    <>
      <Pressable
        testID="group-info-name"
        aria-label={t('groupInfo', 'renameGroup', { name })}
        reach={[8, 6]}
        onPress={() => setIsEditing(true)}
        style={({ pressed }) => [styles.nameRow, pressed && styles.pressed]}
      >
        {text}
        <Icon name="pencil" size={16} color={theme.textSecondary} />
      </Pressable>
      <GroupTextEditor
        visible={isEditing}
        field="title"
        group={group}
        onClose={() => setIsEditing(false)}
      />
    </>
  );
}

const styles = StyleSheet.create({
  head: { alignItems: 'center', paddingTop: spacing.xl },
  nameRow: {
    maxWidth: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    marginTop: spacing.lg,
  },
  name: { flexShrink: 1, textAlign: 'center' },
  pressed: { opacity: 0.6 },
  subtitle: { marginTop: 2, textAlign: 'center' },
  tiles: {
    alignSelf: 'stretch',
    flexDirection: 'row',
    justifyContent: 'center',
    gap: spacing.sm,
    marginTop: spacing.lg,
  },
});
