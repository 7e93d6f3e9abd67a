import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Button } from '../../components/Button';
import { Card } from '../../components/Card';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing, typography } from '../../theme/tokens';

/** One thing that somebody sent in. */
export function DashboardCard(props: {
  children: ReactNode;
  /** Draws the eye to what went badly. */
  isBad?: boolean;
}) {
  const theme = useTheme();
  return (
    <Card
      style={[
        styles.card,
        { borderColor: props.isBad ? theme.danger : theme.surface },
      ]}
    >
      {props.children}
    </Card>
  );
}

type LineProps = {
  children: ReactNode;
  tone?: 'strong' | 'plain' | 'quiet' | 'bad';
  lines?: number;
};

export function Line({ children, tone = 'quiet', lines }: LineProps) {
  const theme = useTheme();
  const colors = {
    strong: theme.textPrimary,
    plain: theme.textPrimary,
    quiet: theme.textSecondary,
    bad: theme.danger,
  };
  return (
    <Text
      numberOfLines={lines}
      style={[
        tone === 'strong' ? styles.strong : styles.line,
        { color: colors[tone] },
      ]}
    >
      {children}
    </Text>
  );
}

type Action = { label: string; onPress: () => void };

/** The two ways in which a card can be dealt with. */
export function Decision(props: { no: Action; yes: Action; isBusy: boolean }) {
  const { no, yes, isBusy } = props;
  return (
    <View style={styles.decision}>
      <Button {...no} variant="outline" disabled={isBusy} style={styles.half} />
      <Button
        {...yes}
        variant="gradient"
        isLoading={isBusy}
        style={styles.half}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  card: { padding: spacing.lg, gap: spacing.xs, borderWidth: 1 },
  strong: { fontSize: typography.sizeMd, fontWeight: '700' },
  line: { fontSize: typography.sizeSm, lineHeight: 20 },
  decision: { flexDirection: 'row', gap: spacing.md, marginTop: spacing.sm },
  half: { flex: 1 },
});
