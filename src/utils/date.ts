import { getLanguage, t } from '../i18n';
import {
  CLOCK_TIME,
  formatClockTime,
  formatDate,
  type Time,
} from './formatDate';

const MINUTE_MS = 60_000;

const SHORT_DAY = { month: 'short', day: 'numeric' } as const;
const LONG_DAY = { month: 'long', day: 'numeric' } as const;

/** Local midnight, so that a day of 23 or 25 hours still counts as one. */
export const startOfDay = (now: Date, daysBack = 0) =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysBack);

/** The year is named only where it isn't this one. */
const dayOfYear = (
  date: Date,
  now: Date,
  day: typeof SHORT_DAY | typeof LONG_DAY,
) =>
  formatInAppLanguage(
    date,
    date.getFullYear() === now.getFullYear()
      ? day
      : { ...day, year: 'numeric' },
  );

export const formatInAppLanguage = (
  date: Date,
  options: Intl.DateTimeFormatOptions,
): string => formatDate(date, getLanguage(), options);

export function formatDayAndTime(
  time: Time,
  options: Intl.DateTimeFormatOptions = SHORT_DAY,
): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return '';
  const comma = getLanguage() === 'ar' ? '،' : ',';
  return `${formatInAppLanguage(date, options)}${comma} ${formatClockTime(date)}`;
}

/** The day first, and the clock as the language has it: "29 Dec, 04:28". */
export const formatDayFirst = (time: Time): string =>
  formatDate(new Date(time), getLanguage() === 'ar' ? 'ar' : 'en-GB', {
    ...SHORT_DAY,
    ...CLOCK_TIME,
    hourCycle: undefined,
  });

/** For rows of lists: the clock, the day's name, then the date. */
export function formatListTime(time: Time, now: Time = Date.now()): string {
  const date = new Date(time);
  const today = new Date(now);
  if (Number.isNaN(date.getTime())) return '';
  if (date >= startOfDay(today))
    return formatInAppLanguage(date, { hour: 'numeric', minute: '2-digit' });
  if (date >= startOfDay(today, 1)) return t('time', 'yesterday');
  if (date >= startOfDay(today, 6))
    return formatInAppLanguage(date, { weekday: 'short' });
  return dayOfYear(date, today, SHORT_DAY);
}

export function formatLastSeen(time: Time, now: Time = Date.now()): string {
  const date = new Date(time);
  const today = new Date(now);
  if (Number.isNaN(date.getTime())) return '';
  const minutes = Math.floor((today.getTime() - date.getTime()) / MINUTE_MS);
  if (minutes < 1) return t('time', 'lastSeenJustNow');
  if (minutes === 1) return t('time', 'lastSeenOneMinute');
  if (minutes < 60) return t('time', 'lastSeenMinutes', { count: minutes });
  const clock = () => ({ time: formatInAppLanguage(date, CLOCK_TIME) });
  if (date >= startOfDay(today)) return t('time', 'lastSeenTodayAt', clock());
  if (date >= startOfDay(today, 1))
    return t('time', 'lastSeenYesterdayAt', clock());
  return t('time', 'lastSeenOn', { date: dayOfYear(date, today, SHORT_DAY) });
}

/** Stands between the messages of two days. */
export function formatMessageDateGroup(
  time: Time,
  now: Time = Date.now(),
): string {
  const date = new Date(time);
  const today = new Date(now);
  if (Number.isNaN(date.getTime())) return '';
  if (date >= startOfDay(today)) return t('time', 'today');
  if (date >= startOfDay(today, 1)) return t('time', 'yesterday');
  return dayOfYear(date, today, LONG_DAY);
}
