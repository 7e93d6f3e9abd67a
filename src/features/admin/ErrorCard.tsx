import { StyleSheet, Text } from 'react-native';

import { Pressable } from '../../components/Pressable';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing } from '../../theme/tokens';
import type { AdminErrorReport } from './administration';
import { DashboardCard, Line } from './DashboardCard';
import { momentOf } from './readings';

type Props = {
  error: AdminErrorReport;
  isOpen: boolean;
  onPress: () => void;
};

export function ErrorCard({ error, isOpen, onPress }: Props) {
  const theme = useTheme();
  const { message, stack, screen, fatal, username } = error;
  const source = [
    momentOf(error.createdAt),
    error.appVersion ?? '?',
    error.platform ?? '?',
    username && `@${username}`,
  ];
  return (
    <DashboardCard>
      <Pressable aria-expanded={isOpen} onPress={onPress} style={styles.texts}>
        <Line tone={fatal ? 'bad' : 'plain'} lines={isOpen ? undefined : 2}>
          {fatal && 'Crash: '}
          {message}
        </Line>
        <Line>{source.filter(Boolean).join(' · ')}</Line>
        {screen && <Line>{`Screen: ${screen}`}</Line>}
      </Pressable>
      {isOpen && stack !== '' && (
        // Outside of what is pressed, or selecting it would fold the card.
        <Text selectable style={[styles.stack, { color: theme.textSecondary }]}>
          {stack}
        </Text>
      )}
    </DashboardCard>
  );
}

const styles = StyleSheet.create({
  texts: { gap: spacing.xs },
  stack: {
    marginTop: spacing.sm,
    fontFamily: 'monospace',
    fontSize: 11,
    lineHeight: 16,
  },
});
