import { StyleSheet } from 'react-native';

import { haptics } from '../platform/haptics';
import type { IconName } from '../theme/iconName';
import { useTheme } from '../theme/ThemeProvider';
import { radius, spacing, typography } from '../theme/tokens';
import { SwitchTrack } from './AppSwitch';
import { Pressable } from './Pressable';
import { RowText } from './RowText';
import { RowDivider, RowTile } from './RowTile';

type Props = {
  label: string;
  description?: string;
  value: boolean;
  onValueChange: (value: boolean) => void;
  disabled?: boolean;
  /** Without space at the sides, in a card that has its own. */
  flush?: boolean;
  icon?: IconName;
  /** A line below, for every row of a card with icons but the last. */
  divider?: boolean;
  testID?: string;
};

/** A setting that is on or off. The whole row is the switch. */
export function ToggleRow({
  label,
  description,
  value,
  onValueChange,
  disabled = false,
  flush = false,
  icon,
  divider = false,
  testID,
}: Props) {
  const theme = useTheme();
  return (
    <Pressable
      testID={testID}
      role="switch"
      aria-label={label}
      accessibilityHint={description}
      aria-checked={value}
      disabled={disabled}
      onPress={() => {
        haptics.selection();
        onValueChange(!value);
      }}
      style={({ pressed }) => [
        styles.row,
        !flush && styles.inset,
        pressed && !flush && { backgroundColor: theme.surfaceRaised },
        disabled && styles.disabled,
      ]}
    >
      {icon && <RowTile icon={icon} />}
      <RowText
        label={label}
        labelSize={typography.sizeMd}
        description={description}
      />
      <SwitchTrack on={value} />
      {divider && <RowDivider />}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingVertical: spacing.md,
  },
  // As round as the card, whose corners would cut what marks the row.
  inset: { paddingHorizontal: spacing.lg, borderRadius: radius.lg },
  disabled: { opacity: 0.45 },
});
