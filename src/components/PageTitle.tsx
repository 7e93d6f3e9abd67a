import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';
import { spacing, typeStyles } from '../theme/tokens';

type Props = {
  title: string;
  /** Read out with the title, not drawn. */
  subtitle?: string;
  right?: ReactNode;
};

export function PageTitle({ title, subtitle, right }: Props) {
  const theme = useTheme();
  return (
    <View style={styles.row}>
      <Text
        accessible
        role="heading"
        aria-label={subtitle ? `${title}, ${subtitle}` : title}
        style={[
          typeStyles.tabTitle,
          styles.title,
          { color: theme.textPrimary },
        ]}
      >
        {title}
      </Text>
      {right}
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: spacing.lg,
  },
  title: { flex: 1 },
});
