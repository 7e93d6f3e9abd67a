import { CallManager } from '../../../calls/CallManager';
import { useTranslation } from '../../../i18n';
import { CallDock, DockButton } from '../kit/CallDock';
import type { VideoCall } from './useVideoCall';

type Props = { call: VideoCall; onUse: () => void };

export function VideoDock({ call, onUse }: Props) {
  const { t } = useTranslation();
  const { isCameraOn, isMuted, isScreenSharing } = call;
  const using = (act: () => void) => () => {
    onUse();
    act();
  };
  return (
    <CallDock>
      <DockButton
        icon={isCameraOn ? 'videocam' : 'videocam-off'}
        label={t('call', isCameraOn ? 'camera' : 'cameraOff')}
        active={!isCameraOn}
        onPress={using(() => CallManager.toggleCamera())}
      />
      <DockButton
        icon="camera-reverse-outline"
        label={t('call', 'flip')}
        onPress={using(() => CallManager.flipCamera())}
      />
      <DockButton
        icon={isMuted ? 'mic-off' : 'mic-outline'}
        label={t('call', isMuted ? 'unmute' : 'mute')}
        active={isMuted}
        onPress={using(() => CallManager.toggleMuted())}
      />
      <DockButton
        icon={
          isScreenSharing ? 'stop-circle-outline' : 'phone-portrait-outline'
        }
        label={t('call', isScreenSharing ? 'stopShare' : 'share')}
        active={isScreenSharing}
        onPress={using(() => CallManager.toggleScreenShare())}
      />
      <DockButton
        testID="call-end"
        tone="danger"
        icon="call"
        label={t('call', 'end')}
        onPress={() => CallManager.hangUp(call.callId ?? undefined)}
      />
    </CallDock>
  );
}
