import { StyleSheet, Text, View } from 'react-native';

import type { IconName } from '../theme/iconName';
import { tint } from '../theme/themes';
import { useTheme } from '../theme/ThemeProvider';
import { spacing, typography } from '../theme/tokens';
import { Icon } from './Icon';
import { Pressable } from './Pressable';

type Props = {
  label: string;
  icon?: IconName;
  /** Sets the icon on a tinted disc: for a few big choices. */
  disc?: boolean;
  destructive?: boolean;
  onPress: () => void;
  testID?: string;
};

/** One choice of a sheet. */
export function SheetRow({
  label,
  icon,
  disc = false,
  destructive = false,
  onPress,
  testID,
}: Props) {
  const theme = useTheme();
  const strong = destructive ? theme.danger : theme.brand;
  return (
    <Pressable
      testID={testID}
      onPress={onPress}
      style={({ pressed }) => [
        styles.row,
        pressed && { backgroundColor: theme.surfaceRaised },
      ]}
    >
      {icon &&
        (disc ? (
          <View style={[styles.disc, { backgroundColor: tint(strong, 0.094) }]}>
            <Icon name={icon} size={21} color={strong} />
          </View>
        ) : (
          <Icon
            name={icon}
            size={21}
            color={destructive ? theme.danger : theme.textSecondary}
          />
        ))}
      <Text
        style={[
          styles.label,
          {
            color: destructive ? theme.danger : theme.textPrimary,
            fontSize: typography.sizeMd,
          },
          disc && styles.strong,
        ]}
      >
        {label}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 54,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md + 2,
    paddingHorizontal: spacing.xl,
    paddingVertical: 7,
  },
  disc: {
    width: 42,
    height: 42,
    borderRadius: 21,
    alignItems: 'center',
    justifyContent: 'center',
  },
  label: { flex: 1 },
  strong: { fontWeight: '600' },
});
