import { OptionsSheet } from '../../../components/OptionsSheet';
import type { Message } from '../../../database/records';
import { t, useTranslation } from '../../../i18n';
import { showToast } from '../../../store/toasts';
import { formatDayAndTime } from '../../../utils/date';
import {
  type ReminderChoice,
  reminderOptionsFor,
  scheduleMessageReminder,
} from '../../productivity/messageReminders';

type Props = {
  /** Null while the sheet is closed. */
  message: Message | null;
  onClose: () => void;
};

async function remind(message: Message, choice: ReminderChoice) {
  try {
    const at = await scheduleMessageReminder(message, choice);
    const time = formatDayAndTime(at, { weekday: 'short' });
    showToast(t('chat', 'reminderSet', { time }), 'success');
  } catch (error) {
    console.warn('[Conversation] Could not set a reminder:', error);
    showToast(t('chat', 'reminderFailed'), 'error');
  }
}

/** When somebody wants to hear of a message again. */
export function ReminderSheet({ message, onClose }: Props) {
  const { t } = useTranslation();
  const options = message ? reminderOptionsFor(message) : [];
  return (
    <OptionsSheet
      visible={message !== null}
      title={t('messageActions', 'remind')}
      options={options.map(({ key, label }) => ({
        key,
        label: t('chat', label),
        icon: 'alarm-outline',
      }))}
      onSelect={(choice) => {
        if (message) void remind(message, choice);
      }}
      onClose={onClose}
    />
  );
}
