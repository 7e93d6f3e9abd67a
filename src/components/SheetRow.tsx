import { StyleSheet, Text, View } from 'react-native';

import type { IconName } from '../theme/iconName';
import { tint } from '../theme/themes';
import { useTheme } from '../theme/ThemeProvider';
import { spacing, typography } from '../theme/tokens';
import { Icon } from './Icon';
import { PressableRow } from './PressableRow';

type Props = {
  label: string;
  /** What choosing it does, in small letters. */
  hint?: string;
  icon?: IconName;
  /** Sets the icon on a tinted disc: for a few big choices. */
  disc?: boolean;
  destructive?: boolean;
  /** Given for what is switched on and off. */
  selected?: boolean;
  onPress: () => void;
  testID?: string;
};

/** One choice of a sheet. */
export function SheetRow({
  label,
  hint,
  icon,
  disc = false,
  destructive = false,
  selected,
  onPress,
  testID,
}: Props) {
  const theme = useTheme();
  const strong = destructive ? theme.danger : theme.brand;
  return (
    <PressableRow
      testID={testID}
      aria-label={label}
      accessibilityHint={hint}
      aria-selected={selected}
      onPress={onPress}
      style={styles.row}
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
            color={
              destructive
                ? theme.danger
                : selected
                  ? theme.brand
                  : theme.textSecondary
            }
          />
        ))}
      <View style={styles.texts}>
        <Text
          style={[
            {
              color: destructive ? theme.danger : theme.textPrimary,
              fontSize: typography.sizeMd,
            },
            disc && styles.strong,
          ]}
        >
          {label}
        </Text>
        {hint && (
          <Text
            style={{ color: theme.textSecondary, fontSize: typography.sizeXs }}
          >
            {hint}
          </Text>
        )}
      </View>
      {selected !== undefined && (
        <Icon
          name={selected ? 'checkmark-circle' : 'ellipse-outline'}
          size={21}
          color={selected ? theme.brand : theme.textTertiary}
        />
      )}
    </PressableRow>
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
  texts: { flex: 1, minWidth: 0 },
  strong: { fontWeight: '600' },
});
