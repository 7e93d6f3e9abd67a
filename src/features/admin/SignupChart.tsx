import { StyleSheet, Text, View } from 'react-native';

import { Card } from '../../components/Card';
import { SectionHeader } from '../../components/SectionHeader';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing } from '../../theme/tokens';
import type { AdminStats } from '../verification/identityVerification';
import { barsOf, times } from './readings';

type Props = { days: AdminStats['signups_by_day'] };

/** A bar for each day, the highest for the day on which most people came. */
export function SignupChart({ days }: Props) {
  const theme = useTheme();
  const heights = barsOf(days.map(({ count }) => count));
  const small = [styles.small, { color: theme.textSecondary }];
  return (
    <View style={styles.section}>
      <SectionHeader title="SIGN-UPS, LAST 14 DAYS" />
      <Card style={styles.card}>
        <View style={styles.chart}>
          {days.map(({ day, count }, place) => (
            <View
              key={day}
              accessible
              aria-label={`${day}: ${times(count, 'sign-up')}`}
              style={styles.column}
            >
              <Text numberOfLines={1} maxFontSizeMultiplier={1} style={small}>
                {count > 0 && count}
              </Text>
              <View
                style={[
                  styles.bar,
                  { height: heights[place], backgroundColor: theme.brand },
                ]}
              />
              <Text numberOfLines={1} maxFontSizeMultiplier={1} style={small}>
                {Number(day.slice(-2))}
              </Text>
            </View>
          ))}
        </View>
      </Card>
    </View>
  );
}

const styles = StyleSheet.create({
  section: { gap: spacing.sm },
  card: { paddingHorizontal: spacing.sm, paddingVertical: spacing.md },
  chart: { height: 150, flexDirection: 'row', alignItems: 'flex-end' },
  column: { flex: 1, alignItems: 'center', gap: 4 },
  bar: { width: '60%', borderRadius: 4 },
  small: { fontSize: 11, lineHeight: 14, fontVariant: ['tabular-nums'] },
});
