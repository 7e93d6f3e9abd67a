import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';
import { spacing, typeStyles } from '../theme/tokens';

/** Stands above a group of rows, with room for one action at its end. */
export function SectionHeader(props: { title: string; action?: ReactNode }) {
  const theme = useTheme();
  return (
    <View style={styles.row}>
      <Text
        role="heading"
        style={[
          typeStyles.sectionTitle,
          styles.title,
          { color: theme.textSecondary },
        ]}
      >
        {props.title}
      </Text>
      {props.action}
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 36,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: spacing.sm,
  },
  title: { flexShrink: 1 },
});
