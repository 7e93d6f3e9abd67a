import { StyleSheet, Text, View } from 'react-native';

import { Card } from '../../components/Card';
import { Icon } from '../../components/Icon';
import { Pressable } from '../../components/Pressable';
import { useTranslation } from '../../i18n';
import { textAlignOf } from '../../messages/textDirection';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing, typeStyles, typography } from '../../theme/tokens';
import { formatDayAndTime } from '../../utils/date';
import type { ScheduledMessage } from './scheduledMessages';

type Props = {
  message: ScheduledMessage;
  onEdit: () => void;
  onCancel: () => void;
};

/** One text that waits. */
export function ScheduledCard({ message, onEdit, onCancel }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const { chatName, content, sendAt, state, failureReason } = message;
  const hasFailed = state === 'failed';
  const stateColor = hasFailed ? theme.danger : theme.textSecondary;
  const text = content ?? t('preview', 'encrypted');
  return (
    <Card style={styles.card}>
      <View style={styles.top}>
        <Icon
          name={hasFailed ? 'alert-circle-outline' : 'time-outline'}
          size={20}
          color={hasFailed ? theme.danger : theme.brand}
        />
        <Text style={[styles.time, { color: theme.textPrimary }]}>
          {formatDayAndTime(sendAt, {
            weekday: 'short',
            day: 'numeric',
            month: 'short',
          })}
        </Text>
        <Text style={[styles.state, { color: stateColor }]}>
          {t('scheduledScreen', state).toUpperCase()}
        </Text>
      </View>
      <Text
        numberOfLines={1}
        style={[typeStyles.chatName, { color: theme.brand }]}
      >
        {chatName || t('chatList', 'chat')}
      </Text>
      <Text
        numberOfLines={3}
        style={[
          styles.text,
          {
            color: content === null ? theme.textSecondary : theme.textPrimary,
            textAlign: textAlignOf(text),
          },
        ]}
      >
        {text}
      </Text>
      {failureReason && (
        <Text style={[styles.reason, { color: theme.danger }]}>
          {failureReason}
        </Text>
      )}
      {state !== 'sending' && (
        <View style={styles.actions}>
          <Action
            label={t('scheduledScreen', hasFailed ? 'fixRetry' : 'edit')}
            color={theme.brand}
            onPress={onEdit}
          />
          <Action
            label={t('common', 'cancel')}
            color={theme.danger}
            onPress={onCancel}
          />
        </View>
      )}
    </Card>
  );
}

type ActionProps = { label: string; color: string; onPress: () => void };

const Action = ({ label, color, onPress }: ActionProps) => (
  <Pressable
    reach={[8, 4]}
    onPress={onPress}
    style={({ pressed }) => [styles.action, pressed && styles.pressed]}
  >
    <Text style={[typeStyles.button, { color }]}>{label}</Text>
  </Pressable>
);

const styles = StyleSheet.create({
  card: { padding: spacing.lg, gap: spacing.sm },
  top: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  time: {
    flex: 1,
    fontSize: typography.sizeSm,
    fontWeight: typography.weightSemibold,
  },
  state: { fontSize: 11, fontWeight: typography.weightBold },
  text: { fontSize: typography.sizeMd, lineHeight: 22 },
  reason: { fontSize: 13, lineHeight: 19 },
  actions: {
    flexDirection: 'row',
    justifyContent: 'flex-end',
    gap: spacing.xl,
  },
  action: { minHeight: 36, justifyContent: 'center' },
  pressed: { opacity: 0.6 },
});
