import { StyleSheet, Text } from 'react-native';

import { Icon } from '../../components/Icon';
import { MomentField } from '../../components/MomentField';
import type { MomentFieldProps } from '../../components/MomentField.types';
import type { IconName } from '../../theme/iconName';
import { useTheme } from '../../theme/ThemeProvider';
import { radius, typography } from '../../theme/tokens';

type Props = Omit<MomentFieldProps, 'style' | 'children'> & { icon: IconName };

/** A date or a time that a press changes. */
export function MomentButton({ icon, ...field }: Props) {
  const theme = useTheme();
  return (
    <MomentField
      {...field}
      style={[styles.button, { backgroundColor: theme.surfaceRaised }]}
    >
      <Icon name={icon} size={18} color={theme.brand} />
      <Text style={[styles.value, { color: theme.textPrimary }]}>
        {field.valueText}
      </Text>
    </MomentField>
  );
}

const styles = StyleSheet.create({
  button: {
    flexGrow: 1,
    minHeight: 46,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 10,
    borderRadius: radius.md,
  },
  value: { fontSize: typography.sizeSm, fontWeight: typography.weightSemibold },
});
