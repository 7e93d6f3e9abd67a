import type { useCallStore } from '../../../calls/callStore';

type Call = ReturnType<typeof useCallStore.getState>;

/** The stream in which they can be seen now; null when there is nothing to see. */
export const pictureOfPeer = (call: Call): string | null =>
  call.callType === 'video' &&
  (!call.remoteCameraOff || call.remoteScreenSharing)
    ? call.remoteStreamUrl
    : null;
