import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Avatar } from '../../../components/Avatar';
import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
import { useAuthStore } from '../../../services/authStore';
import type { IconName } from '../../../theme/iconName';
import { layout, roomForLetters, spacing } from '../../../theme/tokens';
import { formatListTime } from '../../../utils/date';

type Props = {
  /** When it was shared; undefined when there is no status. */
  createdAt: string | undefined;
  authorName: string | undefined;
  isOwn: boolean;
  avatar: string | null;
  onClose: () => void;
  onDelete: () => void;
  onReport: () => void;
};

/** Whose status it is and how old, and what else can be done with it. */
export const AuthorRow = memo(function AuthorRow({
  createdAt,
  authorName,
  isOwn,
  avatar,
  onClose,
  onDelete,
  onReport,
}: Props) {
  const { t } = useTranslation();
  const ownName = useAuthStore(({ profile }) => profile?.displayName);
  const name = isOwn
    ? t('updates', 'myStatus')
    : authorName || t('statusViewer', 'update');
  return (
    <View style={styles.row}>
      <Button
        icon="arrow-back"
        label={t('callSheet', 'close')}
        onPress={onClose}
      />
      <Avatar
        name={(isOwn ? ownName : authorName) || '?'}
        url={avatar}
        size={36}
      />
      <View style={styles.texts}>
        <Text numberOfLines={1} maxFontSizeMultiplier={1.4} style={styles.name}>
          {name}
        </Text>
        {createdAt !== undefined && (
          <Text maxFontSizeMultiplier={1.4} style={styles.time}>
            {formatListTime(createdAt)}
          </Text>
        )}
      </View>
      {createdAt !== undefined && (
        <Button
          icon={isOwn ? 'trash-outline' : 'flag-outline'}
          label={t('statusViewer', isOwn ? 'deleteStatus' : 'reportStatus')}
          onPress={isOwn ? onDelete : onReport}
        />
      )}
    </View>
  );
});

type ButtonProps = { icon: IconName; label: string; onPress: () => void };

const Button = memo(function Button({ icon, label, onPress }: ButtonProps) {
  return (
    <Pressable
      aria-label={label}
      onPress={onPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <Icon name={icon} size={24} color="#FFFFFF" />
    </Pressable>
  );
});

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingTop: spacing.sm,
    paddingHorizontal: spacing.xs,
    pointerEvents: 'box-none',
  },
  texts: { flex: 1, minWidth: 0, pointerEvents: 'none' },
  name: {
    color: '#FFFFFF',
    fontSize: 16,
    fontWeight: '700',
    ...roomForLetters,
  },
  time: { color: 'rgba(255,255,255,0.7)', fontSize: 13, lineHeight: 18 },
  button: {
    width: layout.touchTarget,
    height: layout.touchTarget,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: layout.touchTarget / 2,
  },
  pressed: { backgroundColor: 'rgba(255,255,255,0.2)' },
});
