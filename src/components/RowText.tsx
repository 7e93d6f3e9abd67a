import { StyleSheet, Text, View } from 'react-native';

import { useTheme } from '../theme/ThemeProvider';

type Props = {
  label: string;
  labelSize: number;
  description?: string;
  /** For the description; none lets it run on. */
  lines?: number;
};

/** What a row says: takes all the width that its other parts leave. */
export function RowText({ label, labelSize, description, lines }: Props) {
  const theme = useTheme();
  return (
    <View style={styles.texts}>
      <Text
        style={[
          styles.label,
          { color: theme.textPrimary, fontSize: labelSize },
        ]}
      >
        {label}
      </Text>
      {description && (
        <Text
          numberOfLines={lines}
          style={[styles.description, { color: theme.textSecondary }]}
        >
          {description}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  texts: { flex: 1, gap: 1 },
  label: { fontWeight: '600' },
  description: { fontSize: 13, lineHeight: 18 },
});
