import { formatCallDuration, useCallStore } from '../../../calls/callStore';
import { useTranslation } from '../../../i18n';
import { useCallElapsed } from '../kit/useCallElapsed';

/** How long they have talked, or what happens until they do. */
export function useCallCaption(): string {
  const { t } = useTranslation();
  const status = useCallStore((call) => call.status);
  const startedAt = useCallStore((call) => call.startedAt);
  const elapsed = useCallElapsed(status, startedAt);
  if (status === 'outgoing') return t('call', 'calling');
  if (startedAt === null) return t('call', 'connecting');
  return formatCallDuration(elapsed);
}
