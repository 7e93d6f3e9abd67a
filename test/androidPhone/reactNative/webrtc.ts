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

type Module = Record<string, Native>;

/** Nothing comes over them. */
function connections(
  emit: (event: string, value: object) => void,
  fail: (error: string) => void,
): Module {
  const open = new Set<number>();
  function find(id: number): void {
    if (!open.has(id)) throw new Error('PeerConnection not found');
  }
  /** Where the package doesn't look for it, no script can catch what follows. */
  function trust(id: number): void {
    if (!open.has(id)) fail(`connection ${id} is used after its end`);
  }
  const describes =
    (check: (id: number) => void, made?: object) =>
    async (id: number, given?: object) => {
      check(id);
      const sdpInfo = made ?? given;
      return { sdpInfo, newTransceivers: [], transceiversInfo: [] };
    };
  return {
    peerConnectionInit: (_: object, id: number) => !!open.add(id),
    peerConnectionCreateOffer: describes(trust, { type: 'offer', sdp: SDP }),
    peerConnectionCreateAnswer: describes(find, { type: 'answer', sdp: SDP }),
    peerConnectionSetLocalDescription: describes(find),
    peerConnectionSetRemoteDescription: describes(trust),
    peerConnectionClose(pcId: number) {
      const closed = {
        pcId,
        connectionState: 'closed',
        signalingState: 'closed',
      };
      setImmediate(emit, 'peerConnectionStateChanged', closed);
      setImmediate(emit, 'peerConnectionSignalingStateChanged', closed);
    },
    peerConnectionDispose(id: number) {
      trust(id);
      open.delete(id);
    },
  };
}

/**
 * Microphone, camera and connections. `fail` is for what ends an application without
 * a word to its script.
 */
export const webRtcModule = (
  ...told: Parameters<typeof connections>
): Module => ({
  ...connections(...told),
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
  peerConnectionAddTrack: (_: number, trackId: string) => ({
    transceiverOrder: 0,
    transceiver: transceiver(trackId),
    sender: { id: trackId },
  }),
  peerConnectionAddICECandidate: async () => ({ type: 'answer', sdp: SDP }),
  peerConnectionGetStats: async () => '[]',
  peerConnectionSetConfiguration: nothing,
  peerConnectionRestartIce: nothing,
  transceiverSetCodecPreferences: nothing,
  senderSetParameters: async () => rtpParameters,
  senderGetCapabilities: () => ({
    codecs: [{ mimeType: 'video/H264', clockRate: 90_000 }],
    headerExtensions: [],
  }),
});
