import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';

import { useTranslation } from '../i18n';
import { useTheme } from '../theme/ThemeProvider';
import { radius, spacing, typography } from '../theme/tokens';
import { formatInAppLanguage } from '../utils/date';
import type { DayDialogProps } from './DayDialog.types';
import { DialogCard } from './DialogCard';
import { Icon } from './Icon';
import { MomentField } from './MomentField';
import { Overlay } from './Overlay';

const DAY = {
  weekday: 'long',
  day: 'numeric',
  month: 'long',
  year: 'numeric',
} as const;

/** Asks for a day as soon as it is drawn. */
export function DayDialog({
  title,
  value,
  earliest,
  onChoose,
  onClose,
}: DayDialogProps) {
  const theme = useTheme();
  const { t } = useTranslation();
  const [day, setDay] = useState(value);
  const dayText = formatInAppLanguage(day, DAY);
  return (
    <Overlay visible label={title} from="middle" onDismiss={onClose}>
      <DialogCard
        title={title}
        action={t('common', 'save')}
        canAct
        isBusy={false}
        onAct={() => {
          onChoose(day);
          onClose();
        }}
        onCancel={onClose}
      >
        <MomentField
          part="date"
          value={day}
          earliest={earliest}
          onChange={setDay}
          label={t('sheets', 'date')}
          valueText={dayText}
          style={[styles.field, { backgroundColor: theme.surfaceRaised }]}
        >
          <Icon name="calendar-outline" size={20} color={theme.brand} />
          <Text style={[styles.day, { color: theme.textPrimary }]}>
            {dayText}
          </Text>
        </MomentField>
      </DialogCard>
    </Overlay>
  );
}

const styles = StyleSheet.create({
  field: {
    minHeight: 50,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    borderRadius: radius.md,
  },
  day: {
    flexShrink: 1,
    fontSize: typography.sizeMd,
    fontWeight: typography.weightSemibold,
  },
});
