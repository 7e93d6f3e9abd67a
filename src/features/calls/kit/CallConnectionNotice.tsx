import { useCallStore } from '../../../calls/callStore';
import { LiveRegion } from '../../../components/LiveRegion';
import { useTranslation } from '../../../i18n';
import { CALL_COLORS, onCall } from './callColors';
import { CallPill } from './CallPill';

type State = ReturnType<typeof useCallStore.getState>;

/** What a person should know about the line; null when all is well. */
function troubleOf({ isReconnecting, lowData, connectionQuality }: State) {
  if (isReconnecting) return 'reconnecting';
  if (lowData) return connectionQuality === 'poor' ? 'weakLowData' : 'lowData';
  if (connectionQuality === 'poor') return 'poorConnection';
  return connectionQuality === 'fair' ? 'weakConnection' : null;
}

export function CallConnectionNotice({ onDark = false }: { onDark?: boolean }) {
  const { t } = useTranslation();
  const trouble = useCallStore(troubleOf);
  return (
    <LiveRegion>
      {trouble !== null && (
        <CallPill
          onDark={onDark}
          icon={trouble === 'reconnecting' ? 'sync' : 'cellular'}
          iconColor={
            trouble === 'poorConnection' ? CALL_COLORS.red : onCall.warning
          }
          text={t('call', trouble)}
        />
      )}
    </LiveRegion>
  );
}
