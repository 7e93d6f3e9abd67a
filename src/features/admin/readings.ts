import { CALL_ISSUES } from '../../calls/callReports';
import { en } from '../../i18n/en';
import { CLOCK_TIME, formatDate } from '../../utils/formatDate';
import type { CallQualityRecord } from './administration';

/** How the dashboard puts what it was told. It is in English in every language. */

const LOCALE = 'en-GB';
const DAY = { day: 'numeric', month: 'short', year: 'numeric' } as const;

export const dayOf = (time: string): string =>
  formatDate(new Date(time), LOCALE, DAY);
export const momentOf = (time: string): string =>
  formatDate(new Date(time), LOCALE, { ...DAY, ...CLOCK_TIME });

const LOWEST_BAR = 4;
const BAR_GROWS_BY = 96;

/** Heights of bars that stand side by side. */
export function barsOf(counts: readonly number[]): number[] {
  const most = Math.max(1, ...counts);
  return counts.map((count) => LOWEST_BAR + (count / most) * BAR_GROWS_BY);
}

export const times = (count: number, what: string): string =>
  `${count} ${what}${count === 1 ? '' : 's'}`;

export const orDash = (value: number | null, format: (it: number) => string) =>
  value === null ? '–' : format(value);

const STARS = 5;

const lengthOf = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`;

const labelOf = (issue: string): string =>
  issue in CALL_ISSUES
    ? en.call[CALL_ISSUES[issue as keyof typeof CALL_ISSUES]]
    : issue;

export type CallReading = {
  title: string;
  measured: string;
  issues: string;
  source: string;
  hadTrouble: boolean;
};

/** The lines of one call. */
export function readingOf(call: CallQualityRecord): CallReading {
  const { rating, avgRttMs, avgHeight, avgFps } = call;
  const isVideo = call.callType === 'video';
  const stars =
    rating === null
      ? ''
      : `  ${'★'.repeat(rating)}${'☆'.repeat(Math.max(0, STARS - rating))}`;
  const picture =
    avgHeight !== null &&
    `${avgHeight}p${avgFps === null ? '' : ` ${Math.round(avgFps)} fps`}`;
  const joined = (...parts: (string | false | null)[]) =>
    parts.filter(Boolean).join(' · ');
  return {
    title: `${isVideo ? 'Video' : 'Voice'} call · ${lengthOf(call.durationSeconds)}${stars}`,
    measured: joined(
      avgRttMs !== null && `delay ${avgRttMs} ms`,
      `lost sound ${call.avgLossPct}%`,
      call.reconnects > 0 && times(call.reconnects, 'reconnect'),
      isVideo && times(call.videoFreezes, 'freeze'),
      isVideo && picture,
      call.relayed ? 'via relay' : 'direct',
      call.network,
    ),
    issues: call.issues.map(labelOf).join(', '),
    source: joined(
      momentOf(call.createdAt),
      call.direction,
      call.username && `@${call.username}`,
      call.appVersion ?? '?',
    ),
    hadTrouble:
      call.poorPct >= 20 ||
      call.reconnects > 0 ||
      call.avgLossPct >= 5 ||
      (rating !== null && rating <= 2),
  };
}
