import { ActivityIndicator, StyleSheet } from 'react-native';

import type { IconName } from '../theme/iconName';
import { useTheme } from '../theme/ThemeProvider';
import { radius, spacing } from '../theme/tokens';
import { Icon } from './Icon';
import { PressableRow } from './PressableRow';
import { RowText } from './RowText';
import { RowDivider, RowTile } from './RowTile';

export type NavigationRowProps = {
  label: string;
  /** What screen readers say in place of the label. */
  hint?: string;
  description?: string;
  icon: IconName;
  /** Of the icon and its tile; the brand's unless given. */
  color?: string;
  onPress: () => void;
  /** A link leads out of the application. */
  role?: 'button' | 'link';
  /** What it leads to is on its way. */
  isBusy?: boolean;
  /** A line below, for every row of a card but the last. */
  divider?: boolean;
  testID?: string;
};

/** An entry of a settings list that leads elsewhere. */
export function NavigationRow({
  label,
  hint = label,
  description,
  icon,
  color,
  onPress,
  role = 'button',
  isBusy = false,
  divider = false,
  testID,
}: NavigationRowProps) {
  const theme = useTheme();
  return (
    <PressableRow
      testID={testID}
      role={role}
      aria-label={hint}
      accessibilityHint={description}
      aria-busy={isBusy}
      onPress={onPress}
      style={styles.row}
    >
      <RowTile icon={icon} color={color} />
      <RowText
        label={label}
        labelSize={15.5}
        description={description}
        lines={1}
      />
      {isBusy ? (
        <ActivityIndicator size={18} color={theme.brand} />
      ) : (
        <Icon name="chevron-forward" size={18} color={theme.textTertiary} />
      )}
      {divider && <RowDivider />}
    </PressableRow>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: 10,
    // As round as the card, whose corners would cut what marks the row.
    borderRadius: radius.lg,
  },
});
