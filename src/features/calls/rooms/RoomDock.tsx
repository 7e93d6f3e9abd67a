import { RoomManager } from '../../../calls/rooms/RoomManager';
import { useTranslation } from '../../../i18n';
import { CallDock, DockButton } from '../kit/CallDock';
import { useShownRoom } from './useShownRoom';

export function RoomDock() {
  const { t } = useTranslation();
  const room = useShownRoom((all) => ({
    isVideo: all.callType === 'video',
    isMuted: all.isMuted,
    isCameraOn: all.isCameraOn,
    isSpeakerOn: all.isSpeakerOn,
    isHandRaised: all.handRaised,
  }));
  return (
    <CallDock>
      <DockButton
        showLabel={false}
        icon={room.isMuted ? 'mic-off' : 'mic-outline'}
        label={t('call', room.isMuted ? 'unmute' : 'mute')}
        active={room.isMuted}
        onPress={() => RoomManager.toggleMuted()}
      />
      {room.isVideo && (
        <>
          <DockButton
            showLabel={false}
            icon={room.isCameraOn ? 'videocam' : 'videocam-off'}
            label={t(
              'room',
              room.isCameraOn ? 'cameraOffAction' : 'cameraOnAction',
            )}
            active={!room.isCameraOn}
            onPress={() => RoomManager.toggleCamera()}
          />
          <DockButton
            showLabel={false}
            icon="camera-reverse-outline"
            label={t('room', 'flipCamera')}
            onPress={() => RoomManager.flipCamera()}
          />
        </>
      )}
      <DockButton
        showLabel={false}
        icon={room.isSpeakerOn ? 'volume-high' : 'volume-medium-outline'}
        label={t('call', 'speaker')}
        isChoice
        active={room.isSpeakerOn}
        onPress={() => RoomManager.toggleSpeaker()}
      />
      <DockButton
        showLabel={false}
        icon="hand-left-outline"
        label={t('room', room.isHandRaised ? 'lowerHand' : 'raiseHand')}
        active={room.isHandRaised}
        onPress={() => RoomManager.toggleHand()}
      />
      <DockButton
        showLabel={false}
        tone="danger"
        icon="call"
        label={t('call', 'endCall')}
        testID="room-end"
        onPress={() => RoomManager.leave()}
      />
    </CallDock>
  );
}
