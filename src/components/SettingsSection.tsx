import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';
import { spacing } from '../theme/tokens';
import { Card } from './Card';
import { SectionHeader } from './SectionHeader';

type Props = { title: string; hint?: string; children: ReactNode };

/** Settings that belong together, and what all of them have in common. */
export function SettingsSection({ title, hint, children }: Props) {
  const theme = useTheme();
  return (
    <View>
      <SectionHeader title={title} />
      <Card>{children}</Card>
      {hint && (
        <Text style={[styles.hint, { color: theme.textSecondary }]}>
          {hint}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  hint: {
    fontSize: 13,
    lineHeight: 19,
    textAlign: 'center',
    paddingTop: spacing.sm,
    paddingHorizontal: spacing.md,
  },
});
