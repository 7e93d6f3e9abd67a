import { StyleSheet, Text, View } from 'react-native';

import { IconButton } from '../../../components/IconButton';
import { keepsFocus } from '../../../components/keepsFocus';
import type { Message } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import { messageSummary } from '../../../messages/messageSummary';
import { useTheme } from '../../../theme/ThemeProvider';
import { radius, spacing, typography } from '../../../theme/tokens';
import { shownPreview } from '../text/shownText';

type Props = {
  message: Message;
  /** Null for the person's own message. */
  senderName: string | null;
  onCancel: () => void;
};

/** Above the field: what the next message answers. */
export function ReplyBar({ message, senderName, onCancel }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <View
      {...keepsFocus}
      style={[
        styles.bar,
        {
          backgroundColor: theme.surfaceRaised,
          borderStartColor: theme.brand,
        },
      ]}
    >
      <View style={styles.texts}>
        <Text
          numberOfLines={1}
          style={[
            styles.name,
            { color: theme.brand, fontSize: typography.sizeSm },
          ]}
        >
          {senderName === null
            ? t('chat', 'replyingToYourself')
            : t('chat', 'replyingTo', { name: senderName })}
        </Text>
        <Text
          numberOfLines={1}
          style={{ color: theme.textSecondary, fontSize: typography.sizeSm }}
        >
          {shownPreview(messageSummary(message))}
        </Text>
      </View>
      <IconButton
        icon="close"
        label={t('conversation', 'cancelReply')}
        tint={theme.textSecondary}
        onPress={onCancel}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    marginHorizontal: spacing.sm,
    marginTop: spacing.sm,
    paddingStart: spacing.md,
    borderStartWidth: 4,
    borderRadius: radius.sm,
  },
  texts: { flex: 1, minWidth: 0, paddingVertical: spacing.xs },
  name: { fontWeight: '700' },
});
