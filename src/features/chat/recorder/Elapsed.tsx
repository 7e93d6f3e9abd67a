import { useEffect, useState } from 'react';
import { StyleSheet, Text } from 'react-native';

import { formatDuration } from '../../../media/formats';
import { useTheme } from '../../../theme/ThemeProvider';
import { typography } from '../../../theme/tokens';

const LOOK_EVERY_MS = 200;

/** `since`: null while nothing has been recorded. */
export function Elapsed({ since }: { since: number | null }) {
  const read = () =>
    formatDuration(since === null ? 0 : Math.max(0, Date.now() - since));
  const [shown, setShown] = useState(read);
  useEffect(() => {
    const timer = setInterval(() => setShown(read()), LOOK_EVERY_MS);
    return () => clearInterval(timer);
  });
  return <Duration text={shown} />;
}

export function Duration({ text }: { text: string }) {
  const theme = useTheme();
  return (
    <Text
      testID="recorded"
      style={[styles.duration, { color: theme.textPrimary }]}
    >
      {text}
    </Text>
  );
}

const styles = StyleSheet.create({
  duration: {
    fontSize: typography.sizeMd,
    fontWeight: '600',
    fontVariant: ['tabular-nums'],
  },
});
