import { formatCallDuration, useCallStore } from '../../../calls/callStore';
import { useTranslation } from '../../../i18n';
import { useCallElapsed } from './useCallElapsed';

/**
 * How long they have talked, or what happens until they do. `tellsRinging`: also
 * whether the other phone rings already.
 */
export function useCallCaption({ tellsRinging = false } = {}): string {
  const { t } = useTranslation();
  const status = useCallStore((call) => call.status);
  const startedAt = useCallStore((call) => call.startedAt);
  const isRinging = useCallStore((call) => call.isRingingRemotely);
  const elapsed = useCallElapsed(status === 'active' ? startedAt : null);
  if (status === 'outgoing')
    return t('call', tellsRinging && isRinging ? 'ringing' : 'calling');
  if (startedAt === null) return t('call', 'connecting');
  return formatCallDuration(elapsed);
}
