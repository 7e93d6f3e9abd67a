import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { PressableRow } from '../../../components/PressableRow';
import { useTheme } from '../../../theme/ThemeProvider';
import { layout, spacing, typeStyles } from '../../../theme/tokens';

type Props = {
  mark: ReactNode;
  title: string;
  subtitle?: string;
  end?: ReactNode;
  label?: string;
  onPress: () => void;
};

/** Leads elsewhere, and stands in line with the chats below. */
export function RowAboveChats({
  mark,
  title,
  subtitle,
  end,
  label,
  onPress,
}: Props) {
  const theme = useTheme();
  return (
    <PressableRow
      aria-label={label}
      accessibilityHint={subtitle}
      onPress={onPress}
      style={styles.row}
    >
      <View style={styles.mark}>{mark}</View>
      <View style={styles.text}>
        <Text style={[typeStyles.chatName, { color: theme.textPrimary }]}>
          {title}
        </Text>
        {subtitle && (
          <Text
            style={[typeStyles.rowSubtitle, { color: theme.textSecondary }]}
          >
            {subtitle}
          </Text>
        )}
      </View>
      {end}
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
  // As wide as the pictures of the chats.
  mark: { width: 52, alignItems: 'center' },
  text: { flex: 1 },
});
