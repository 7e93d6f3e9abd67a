import { t } from '../../../i18n';
import { formatInAppLanguage } from '../../../utils/date';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;

export const isTooSoon = (time: Date, now = new Date()): boolean =>
  time.getTime() - now.getTime() < MINUTE_MS;

export const isSameMinute = (one: Date, other: Date): boolean =>
  Math.abs(one.getTime() - other.getTime()) < MINUTE_MS;

/** On the next five minutes. */
export function inAnHour(now = new Date()): Date {
  const time = new Date(now.getTime() + HOUR_MS);
  time.setMinutes(Math.ceil(time.getMinutes() / 5) * 5, 0, 0);
  return time;
}

const inDays = (now: Date, days: number, hour: number): Date =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, hour);

export type QuickPick = { label: string; at: Date };

/** What most people choose. */
export function quickPicks(now = new Date()): QuickPick[] {
  const tonight = inDays(now, 0, 20);
  const isStillToCome = tonight.getTime() - now.getTime() > MINUTE_MS;
  const untilMonday = (8 - now.getDay()) % 7 || 7;
  return [
    { label: t('sheets', 'in1h'), at: inAnHour(now) },
    ...(isStillToCome ? [{ label: t('sheets', 'tonight8'), at: tonight }] : []),
    { label: t('sheets', 'tomorrow9'), at: inDays(now, 1, 9) },
    { label: t('sheets', 'monday9'), at: inDays(now, untilMonday, 9) },
  ];
}

/** Null for any other day. */
export function nearDay(
  time: Date,
  now = new Date(),
): 'today' | 'tomorrow' | null {
  const day = time.toDateString();
  if (day === now.toDateString()) return 'today';
  return day === inDays(now, 1, 0).toDateString() ? 'tomorrow' : null;
}

export function formatDay(time: Date, now = new Date()): string {
  const near = nearDay(time, now);
  if (near === 'today') return t('time', 'today');
  if (near === 'tomorrow') return t('todo', 'tomorrow');
  return formatInAppLanguage(time, {
    weekday: 'long',
    day: 'numeric',
    month: 'short',
  });
}
