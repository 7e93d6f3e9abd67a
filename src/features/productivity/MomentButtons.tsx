import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../components/Icon';
import { MomentField } from '../../components/MomentField';
import type { MomentFieldProps } from '../../components/MomentField.types';
import { useTranslation } from '../../i18n';
import type { IconName } from '../../theme/iconName';
import { useTheme } from '../../theme/ThemeProvider';
import { radius, spacing, typography } from '../../theme/tokens';
import { formatInAppLanguage } from '../../utils/date';
import { formatClockTime } from '../../utils/formatDate';

const DAY = { weekday: 'short', day: 'numeric', month: 'short' } as const;

type Props = Pick<
  MomentFieldProps,
  'value' | 'onChange' | 'earliest' | 'disabled'
> & { withYear?: boolean };

/** A date and a time, each of which a press changes. */
export function MomentButtons({ withYear, earliest, ...moment }: Props) {
  const { t } = useTranslation();
  const day = withYear ? { ...DAY, year: 'numeric' as const } : DAY;
  return (
    <View style={styles.row}>
      <MomentButton
        {...moment}
        part="date"
        icon="calendar-outline"
        label={t('sheets', 'date')}
        valueText={formatInAppLanguage(moment.value, day)}
        earliest={earliest}
      />
      <MomentButton
        {...moment}
        part="time"
        icon="time-outline"
        label={t('sheets', 'time')}
        valueText={formatClockTime(moment.value)}
      />
    </View>
  );
}

type ButtonProps = Omit<MomentFieldProps, 'style' | 'children'> & {
  icon: IconName;
};

function MomentButton({ icon, ...field }: ButtonProps) {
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
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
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
