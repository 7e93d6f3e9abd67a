import { LinearGradient } from 'expo-linear-gradient';
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { Avatar } from '../../../components/Avatar';
import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
import type { IconName } from '../../../theme/iconName';
import { layout, spacing } from '../../../theme/tokens';
import { formatListTime } from '../../../utils/date';
import type { Status } from '../status';

/** Below the system's bar. */
export const TOP_HEIGHT = 72;

type Props = {
  /** Of the bars, one for each status. */
  children: ReactNode;
  status: Status | undefined;
  isOwn: boolean;
  avatar: string | null;
  onClose: () => void;
  onDelete: () => void;
  onReport: () => void;
};

/** Whose status it is and how old, and what else can be done with it. */
export function ViewerTop({
  children,
  status,
  isOwn,
  avatar,
  onClose,
  onDelete,
  onReport,
}: Props) {
  const { t } = useTranslation();
  const { top } = useSafeAreaInsets();
  const name = isOwn
    ? t('updates', 'myStatus')
    : status?.authorName || t('statusViewer', 'update');
  return (
    <LinearGradient
      colors={['rgba(0,0,0,0.6)', 'transparent']}
      style={[styles.top, { paddingTop: top + spacing.sm }]}
    >
      {children}
      <View style={styles.row}>
        <Button
          icon="arrow-back"
          label={t('callSheet', 'close')}
          onPress={onClose}
        />
        <Avatar name={status?.authorName ?? '?'} url={avatar} size={36} />
        <View style={styles.texts}>
          <Text
            numberOfLines={1}
            maxFontSizeMultiplier={1.4}
            style={styles.name}
          >
            {name}
          </Text>
          {status && (
            <Text maxFontSizeMultiplier={1.4} style={styles.time}>
              {formatListTime(status.createdAt)}
            </Text>
          )}
        </View>
        {status && (
          <Button
            icon={isOwn ? 'trash-outline' : 'flag-outline'}
            label={t('statusViewer', isOwn ? 'deleteStatus' : 'reportStatus')}
            onPress={isOwn ? onDelete : onReport}
          />
        )}
      </View>
    </LinearGradient>
  );
}

type ButtonProps = { icon: IconName; label: string; onPress: () => void };

const Button = ({ icon, label, onPress }: ButtonProps) => (
  <Pressable
    aria-label={label}
    onPress={onPress}
    style={({ pressed }) => [styles.button, pressed && styles.pressed]}
  >
    <Icon name={icon} size={24} color="#FFFFFF" />
  </Pressable>
);

const styles = StyleSheet.create({
  top: {
    position: 'absolute',
    top: 0,
    start: 0,
    end: 0,
    paddingBottom: spacing.lg,
    pointerEvents: 'box-none',
  },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingTop: spacing.sm,
    paddingHorizontal: spacing.xs,
    pointerEvents: 'box-none',
  },
  texts: { flex: 1, minWidth: 0, pointerEvents: 'none' },
  name: { color: '#FFFFFF', fontSize: 16, fontWeight: '700' },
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
