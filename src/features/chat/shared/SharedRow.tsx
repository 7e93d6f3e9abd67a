import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { PressableRow } from '../../../components/PressableRow';
import type { IconName } from '../../../theme/iconName';
import { useTheme } from '../../../theme/ThemeProvider';
import { radius, spacing, typography } from '../../../theme/tokens';

type Props = {
  /** Stands on a disc of this colour. */
  icon: IconName;
  color: string;
  title: string;
  detail: string;
  /** What a press leads to. */
  end: IconName;
  onPress: () => void;
};

/** A document or a link in the list of what a chat holds. */
export function SharedRow({ icon, color, title, detail, end, onPress }: Props) {
  const theme = useTheme();
  return (
    <PressableRow onPress={onPress} style={styles.row}>
      <View style={[styles.tile, { backgroundColor: color }]}>
        <Icon name={icon} size={20} color="#FFFFFF" />
      </View>
      <View style={styles.texts}>
        <Text
          numberOfLines={1}
          ellipsizeMode="middle"
          style={[styles.title, { color: theme.textPrimary }]}
        >
          {title}
        </Text>
        <Text
          numberOfLines={1}
          ellipsizeMode="middle"
          style={[styles.detail, { color: theme.textSecondary }]}
        >
          {detail}
        </Text>
      </View>
      <Icon name={end} size={18} color={theme.textTertiary} />
    </PressableRow>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.xs,
    paddingVertical: spacing.sm,
    borderRadius: radius.md,
  },
  tile: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.sm + 2,
  },
  texts: { flex: 1, gap: 2, alignItems: 'flex-start' },
  title: { fontSize: 15, fontWeight: '600' },
  detail: { fontSize: typography.sizeXs },
});
