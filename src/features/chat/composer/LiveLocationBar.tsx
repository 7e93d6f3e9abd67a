import { useSyncExternalStore } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { keepsFocus } from '../../../components/keepsFocus';
import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
import { useTheme } from '../../../theme/ThemeProvider';
import { radius, spacing, typography } from '../../../theme/tokens';
import { formatClockTime } from '../../../utils/formatDate';
import {
  getActiveLiveLocation,
  stopActiveLiveLocation,
  subscribeToLiveLocation,
} from '../../productivity/liveLocation';

/** Says that this chat can see where the phone is. */
export function LiveLocationBar({
  conversationId,
}: {
  conversationId: string;
}) {
  const theme = useTheme();
  const { t } = useTranslation();
  const active = useSyncExternalStore(
    subscribeToLiveLocation,
    getActiveLiveLocation,
  );
  if (active?.conversationId !== conversationId) return null;
  return (
    <View
      {...keepsFocus}
      style={[
        styles.bar,
        { backgroundColor: theme.surface, borderTopColor: theme.border },
      ]}
    >
      <Icon name="location" size={22} color={theme.success} />
      <View style={styles.texts}>
        <Text
          numberOfLines={1}
          style={[styles.title, { color: theme.textPrimary }]}
        >
          {t('chat', 'sharingLive')}
        </Text>
        <Text style={{ color: theme.textSecondary, fontSize: 12 }}>
          {t('chat', 'until', {
            time: formatClockTime(active.expiresAt),
          })}
        </Text>
      </View>
      <Pressable
        aria-label={t('bubble', 'stopSharing')}
        reach={[4, 6]}
        onPress={() => void stopActiveLiveLocation()}
        style={({ pressed }) => [
          styles.stop,
          { borderColor: theme.danger },
          pressed && { backgroundColor: theme.surfaceRaised },
        ]}
      >
        <Text style={[styles.stopText, { color: theme.danger }]}>
          {t('chat', 'stop')}
        </Text>
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingVertical: spacing.sm,
    paddingHorizontal: spacing.lg,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  texts: { flex: 1, minWidth: 0 },
  title: { fontSize: typography.sizeSm, fontWeight: '700' },
  stop: {
    minHeight: 32,
    justifyContent: 'center',
    paddingHorizontal: spacing.lg,
    borderWidth: 1,
    borderRadius: radius.pill,
  },
  stopText: { fontSize: typography.sizeSm, fontWeight: '700' },
});
