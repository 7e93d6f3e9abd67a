import type { Call, Native } from '../runtime';

const SDP = 'v=0\r\n';

type Wanted = Record<'audio' | 'video', unknown>;

const track = (kind: string) => ({
  id: `own-${kind}`,
  kind,
  label: kind,
  enabled: true,
  readyState: 'live',
  remote: false,
  settings: {},
});

const rtpParameters = {
  transactionId: '1',
  codecs: [],
  encodings: [],
  headerExtensions: [],
  rtcp: {},
};

const transceiver = (id: string) => ({
  id,
  mid: null,
  direction: 'sendrecv',
  currentDirection: null,
  isStopped: false,
  sender: { id, peerConnectionId: 0, rtpParameters },
  receiver: { id, peerConnectionId: 0, rtpParameters, track: track('audio') },
});

const nothing = () => undefined;

const described = async (
  _: number,
  sdpInfo: object = { type: 'answer', sdp: SDP },
) => ({ sdpInfo, newTransceivers: [], transceiversInfo: [] });

/** Microphone, camera and a connection over which nothing comes. */
export const webRtcModule: Record<string, Native> = {
  addListener: nothing,
  removeListeners: nothing,
  getUserMedia(wanted: Wanted, done: Call) {
    const kinds = (['audio', 'video'] as const).filter((kind) => wanted[kind]);
    done('own', kinds.map(track));
  },
  getDisplayMedia: async () => ({ streamId: 'screen', track: track('video') }),
  mediaStreamTrackApplyConstraints: async (_: string, wanted: object) => wanted,
  mediaStreamTrackSetEnabled: nothing,
  mediaStreamTrackRelease: nothing,
  mediaStreamRemoveTrack: nothing,
  mediaStreamRelease: nothing,
  peerConnectionInit: () => true,
  peerConnectionAddTrack: (_: number, trackId: string) => ({
    transceiverOrder: 0,
    transceiver: transceiver(trackId),
    sender: { id: trackId },
  }),
  peerConnectionCreateOffer: (id: number) =>
    described(id, { type: 'offer', sdp: SDP }),
  peerConnectionCreateAnswer: (id: number) => described(id),
  peerConnectionSetLocalDescription: described,
  peerConnectionSetRemoteDescription: described,
  peerConnectionAddICECandidate: async () => ({ type: 'answer', sdp: SDP }),
  peerConnectionGetStats: async () => '[]',
  peerConnectionSetConfiguration: nothing,
  peerConnectionRestartIce: nothing,
  transceiverSetCodecPreferences: nothing,
  senderSetParameters: async () => rtpParameters,
  peerConnectionClose: nothing,
  senderGetCapabilities: () => ({
    codecs: [{ mimeType: 'video/H264', clockRate: 90_000 }],
    headerExtensions: [],
  }),
};
