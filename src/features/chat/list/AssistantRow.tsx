import { router } from 'expo-router';
import { StyleSheet, Text, View } from 'react-native';

import { BrandMark } from '../../../components/brand/BrandMark';
import { Icon } from '../../../components/Icon';
import { PressableRow } from '../../../components/PressableRow';
import { useTranslation } from '../../../i18n';
import { useTheme } from '../../../theme/ThemeProvider';
import { isDarkTheme } from '../../../theme/themes';
import { layout, spacing, typeStyles } from '../../../theme/tokens';

/** Leads to the assistant. */
export function AssistantRow() {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <PressableRow
      aria-label={t('chats', 'openAssistant')}
      onPress={() => router.push('/assistant')}
      style={styles.row}
    >
      <View style={styles.mark}>
        <BrandMark size={34} onDark={isDarkTheme(theme)} />
      </View>
      <View style={styles.text}>
        <Text style={[typeStyles.chatName, { color: theme.textPrimary }]}>
          {t('chats', 'assistant')}
        </Text>
        <Text style={[typeStyles.rowSubtitle, { color: theme.textSecondary }]}>
          {t('chats', 'assistantHint')}
        </Text>
      </View>
      <Icon name="chevron-forward" size={18} color={theme.textTertiary} />
    </PressableRow>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: layout.screenGutter,
    paddingVertical: spacing.sm,
  },
  // As wide as the pictures of the chats below.
  mark: { width: 52, alignItems: 'center' },
  text: { flex: 1 },
});
