import { useCallStore } from '../../../calls/callStore';
import { useCallScreenExit } from '../kit/useCallScreenExit';
import { usePeerName } from '../kit/usePeerName';
import { useShownCall } from '../kit/useShownCall';
import { useFirstPicture } from './useFirstPicture';

/** What the screen draws of a video call. The clock is drawn by itself. */
export function useVideoCall() {
  const status = useCallStore((call) => call.status);
  const localStreamUrl = useCallStore((call) => call.localStreamUrl);
  const remoteStreamUrl = useCallStore((call) => call.remoteStreamUrl);
  const error = useCallStore((call) => call.error);
  const shown = useShownCall((call) => ({
    callId: call.callId,
    peer: call.peer,
    isMuted: call.isMuted,
    isCameraOn: call.isCameraOn,
    isFrontCamera: call.cameraFacing === 'user',
    isScreenSharing: call.isScreenSharing,
    remoteScreenSharing: call.remoteScreenSharing,
    remoteCameraOff: call.remoteCameraOff,
    remoteMuted: call.remoteMuted,
    remoteVideoVersion: call.remoteVideoVersion,
  }));
  const isActive = status === 'active';
  const isPeerUnseen =
    isActive && shown.remoteCameraOff && !shown.remoteScreenSharing;
  // A call that began with voice alone has a stream without one.
  const picture = useFirstPicture(
    remoteStreamUrl !== null && shown.remoteVideoVersion > 0,
  );
  return {
    ...shown,
    ...useCallScreenExit(status),
    noteArrival: picture.noteArrival,
    /** Or there is none to wait for. */
    hasPicture: picture.hasPicture || isPeerUnseen,
    localStreamUrl,
    remoteStreamUrl,
    error,
    isActive,
    /** May be empty. */
    name: usePeerName(shown.peer),
    /** Their camera is off, and they show nothing else. */
    isPeerUnseen,
    isOwnSeen:
      localStreamUrl !== null && (shown.isCameraOn || shown.isScreenSharing),
    isMirrored: shown.isFrontCamera && !shown.isScreenSharing,
  };
}

export type VideoCall = ReturnType<typeof useVideoCall>;
