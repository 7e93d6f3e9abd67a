import {
  type CallPeer,
  isUnanswered,
  useCallStore,
} from '../../../calls/callStore';
import { useTranslation } from '../../../i18n';
import { openCallScreen } from '../callScreens';
import { useCallCaption } from '../kit/useCallCaption';
import { PillCaption, ReturnPill } from './ReturnPill';

export function ReturnToCallBar({ peer }: { peer: CallPeer }) {
  const { t } = useTranslation();
  const isCalling = useCallStore(isUnanswered);
  const name = peer.displayName;
  return (
    <ReturnPill
      icon={isCalling ? 'call' : 'call-outline'}
      text={isCalling ? t('call', 'isCalling', { name }) : name}
      label={t('call', isCalling ? 'isCallingTap' : 'returnToCallWith', {
        name,
      })}
      onPress={() => openCallScreen()}
    >
      {!isCalling && <Caption />}
    </ReturnPill>
  );
}

const Caption = () => <PillCaption>{useCallCaption()}</PillCaption>;
