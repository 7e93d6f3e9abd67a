import { t } from '../../i18n';

/** How long members can be made to wait between two messages, in seconds. */
const CHOICES = [
  { key: 'slowOff', seconds: 0 },
  { key: 'slow10s', seconds: 10 },
  { key: 'slow30s', seconds: 30 },
  { key: 'slow1m', seconds: 60 },
  { key: 'slow5m', seconds: 300 },
  { key: 'slow15m', seconds: 900 },
  { key: 'slow1h', seconds: 3600 },
] as const;

export const slowModeChoices = () =>
  CHOICES.map(({ key, seconds }) => ({ seconds, label: t('groupInfo', key) }));

/** The server may know others than this version offers. */
export function slowModeHint(now: number): string {
  const known = slowModeChoices().find(({ seconds }) => seconds === now);
  if (now === 0 && known) return known.label;
  return t('groupInfo', 'betweenMessages', {
    interval: known?.label ?? t('groupInfo', 'seconds', { count: now }),
  });
}
