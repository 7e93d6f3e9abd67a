import { StyleSheet, Text, View } from 'react-native';

import { useTranslation } from '../i18n';
import { useTheme } from '../theme/ThemeProvider';
import { spacing, typography } from '../theme/tokens';
import { Button } from './Button';

type Props = { text: string; onRetry: () => void };

/** Stands where something should have been loaded. */
export function RetryNote({ text, onRetry }: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <View style={styles.note}>
      <Text style={[styles.text, { color: theme.textSecondary }]}>{text}</Text>
      <Button
        variant="outline"
        size="sm"
        label={t('common', 'retry')}
        onPress={onRetry}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  note: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.md,
    padding: spacing.lg,
  },
  text: { fontSize: typography.sizeSm, textAlign: 'center' },
});
