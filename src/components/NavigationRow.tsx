import { StyleSheet, View } from 'react-native';

import type { IconName } from '../theme/iconName';
import { isDarkTheme, mixHex, tint } from '../theme/themes';
import { useTheme } from '../theme/ThemeProvider';
import { radius, spacing } from '../theme/tokens';
import { Icon } from './Icon';
import { PressableRow } from './PressableRow';
import { RowText } from './RowText';

type Props = {
  label: string;
  description?: string;
  icon: IconName;
  /** Of the icon and its tile; the brand's unless given. */
  color?: string;
  onPress: () => void;
  /** A line below, for every row of a card but the last. */
  divider?: boolean;
  testID?: string;
};

/** An entry of a settings list that leads elsewhere. */
export function NavigationRow({
  label,
  description,
  icon,
  color,
  onPress,
  divider = false,
  testID,
}: Props) {
  const theme = useTheme();
  const dark = isDarkTheme(theme);
  // Colours chosen for a light tile would sink into a dark one.
  const iconColor =
    color && dark ? mixHex(color, '#FFFFFF', 0.3) : (color ?? theme.brand);
  return (
    <PressableRow
      testID={testID}
      aria-label={label}
      onPress={onPress}
      style={styles.row}
    >
      <View
        style={[
          styles.tile,
          { backgroundColor: tint(iconColor, dark ? 0.16 : 0.086) },
        ]}
      >
        <Icon name={icon} size={18} color={iconColor} />
      </View>
      <RowText
        label={label}
        labelSize={15.5}
        description={description}
        lines={1}
      />
      <Icon name="chevron-forward" size={18} color={theme.textTertiary} />
      {divider && (
        <View style={[styles.divider, { backgroundColor: theme.divider }]} />
      )}
    </PressableRow>
  );
}

const TILE = 34;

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
  tile: {
    width: TILE,
    height: TILE,
    borderRadius: 10,
    alignItems: 'center',
    justifyContent: 'center',
  },
  // Begins where the texts do, so that the icons read as one column.
  divider: {
    position: 'absolute',
    bottom: 0,
    end: 0,
    start: spacing.lg + TILE + spacing.md,
    height: StyleSheet.hairlineWidth,
  },
});
