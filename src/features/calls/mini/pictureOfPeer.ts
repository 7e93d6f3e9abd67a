import type { useCallStore } from '../../../calls/callStore';

type Call = ReturnType<typeof useCallStore.getState>;

/** The stream in which they can be seen now; null when there is nothing to see. */
export function pictureOfPeer(call: Call): string | null {
  const isDark = call.remoteCameraOff && !call.remoteScreenSharing;
  const isSeen =
    call.callType === 'video' && call.remoteVideoVersion > 0 && !isDark;
  return isSeen ? call.remoteStreamUrl : null;
}
