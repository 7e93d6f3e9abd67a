import { t } from '../i18n';
import type { PlainKey } from '../i18n/types';

/** After how many seconds messages can disappear; null for never. */
export const LIFETIMES = [null, 3_600, 86_400, 604_800, 2_592_000] as const;

const LABELS: Record<number, PlainKey<'chat'>> = {
  3_600: 'hour1',
  86_400: 'hours24',
  604_800: 'days7',
  2_592_000: 'days30',
};

/** The server may come to know others than this version offers. */
export function lifetimeLabel(seconds: number | null): string {
  if (seconds === null) return t('chat', 'off');
  const known = LABELS[seconds];
  return known ? t('chat', known) : t('bubble', 'aWhile');
}
