import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { MomentField } from '../../../components/MomentField';
import type { MomentFieldProps } from '../../../components/MomentField.types';
import type { IconName } from '../../../theme/iconName';
import { useTheme } from '../../../theme/ThemeProvider';
import { spacing, typography } from '../../../theme/tokens';

type Props = Omit<MomentFieldProps, 'style' | 'children'> & { icon: IconName };

/** A date or a time with its name. */
export function PickerRow({ icon, ...field }: Props) {
  const theme = useTheme();
  return (
    <MomentField {...field} style={styles.row}>
      <Icon name={icon} size={20} color={theme.brand} />
      <Text style={[styles.label, { color: theme.textSecondary }]}>
        {field.label}
      </Text>
      <View style={styles.atEnd}>
        <Text style={[styles.value, { color: theme.textPrimary }]}>
          {field.valueText}
        </Text>
      </View>
      <Icon name="chevron-forward" size={18} color={theme.textTertiary} />
    </MomentField>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 50,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm + 2,
    paddingHorizontal: spacing.md,
  },
  label: { minWidth: 56, fontSize: typography.sizeSm },
  atEnd: { flex: 1, alignItems: 'flex-end' },
  value: {
    fontSize: typography.sizeMd,
    fontWeight: typography.weightSemibold,
  },
});
