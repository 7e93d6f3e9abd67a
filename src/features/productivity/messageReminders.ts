import type { Message } from '../../database/records';
import type { PlainKey } from '../../i18n/types';
import { notifications } from '../../platform/notifications';
import { ensureNotificationPermission } from '../../services/permissions';
import { setReminder } from './reminders';

export type ReminderChoice = '20m' | '1h' | 'tonight' | 'tomorrow';

export const REMINDER_OPTIONS: readonly {
  key: ReminderChoice;
  label: PlainKey<'chat'>;
}[] = [
  { key: '20m', label: 'remind20m' },
  { key: '1h', label: 'remind1h' },
  { key: 'tonight', label: 'remindTonight' },
  { key: 'tomorrow', label: 'remindTomorrow' },
];

const MINUTE_MS = 60_000;

/** By the calendar and the clock on the wall, whatever becomes of summer time. */
function dayAt(now: Date, daysLater: number, hour: number): Date {
  const day = now.getDate() + daysLater;
  return new Date(now.getFullYear(), now.getMonth(), day, hour);
}

export function reminderTime(choice: ReminderChoice, now = new Date()): Date {
  switch (choice) {
    case '20m':
      return new Date(now.getTime() + 20 * MINUTE_MS);
    case '1h':
      return new Date(now.getTime() + 60 * MINUTE_MS);
    case 'tonight': {
      const tonight = dayAt(now, 0, 20);
      return tonight > now ? tonight : dayAt(now, 1, 20);
    }
    case 'tomorrow':
      return dayAt(now, 1, 9);
  }
}

/** A message that disappears earlier can't be looked up any more. */
export const reminderOptionsFor = ({ expiresAt }: Message, now = new Date()) =>
  REMINDER_OPTIONS.filter(
    ({ key }) => !expiresAt || reminderTime(key, now) < new Date(expiresAt),
  );

/** Says when the reminder comes. Fails where notifications are refused. */
export async function scheduleMessageReminder(
  message: Message,
  choice: ReminderChoice,
): Promise<Date> {
  if (!notifications.isAvailable || !(await ensureNotificationPermission()))
    throw new Error('Notifications are off');
  const at = reminderTime(choice);
  await setReminder('message_reminder', message, at);
  return at;
}
