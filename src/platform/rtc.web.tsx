import type { Rtc, StreamView } from './rtc.types';

const streams = new Map<string, MediaStream>();

const stopTracks = (stream: MediaStream) =>
  stream.getTracks().forEach((track) => track.stop());

export const rtc: Rtc = {
  connect: (settings) => new RTCPeerConnection(settings),
  openDevices: (wanted) => navigator.mediaDevices.getUserMedia(wanted),
  openScreen: () => navigator.mediaDevices.getDisplayMedia({ video: true }),
  async turnCamera(track, facingMode) {
    const { width, height, frameRate } = track.getConstraints();
    // Phones open one camera at a time.
    track.stop();
    const stream = await navigator.mediaDevices.getUserMedia({
      video: { width, height, frameRate, facingMode },
    });
    return stream.getVideoTracks()[0] ?? track;
  },
  videoCodecs: () => RTCRtpSender.getCapabilities('video')?.codecs ?? [],
  addressOf(stream) {
    streams.set(stream.id, stream);
    return stream.id;
  },
  playSound(stream) {
    const element = new Audio();
    element.srcObject = stream;
    const play = () => void element.play().catch(() => undefined);
    play();
    // A page that nobody has touched yet may not be heard.
    document.addEventListener('pointerdown', play);
    return () => {
      document.removeEventListener('pointerdown', play);
      element.srcObject = null;
    };
  },
  release(stream) {
    streams.delete(stream.id);
    stopTracks(stream);
  },
};

/** Silent: `playSound` is what people hear. */
export const LazyRTCView: StreamView = ({ streamUrl, fit, isMirrored }) => (
  <video
    ref={(element) => {
      const stream = streams.get(streamUrl) ?? null;
      if (element && element.srcObject !== stream) element.srcObject = stream;
    }}
    autoPlay
    muted
    playsInline
    style={{
      position: 'absolute',
      inset: 0,
      width: '100%',
      height: '100%',
      objectFit: fit,
      transform: isMirrored ? 'scaleX(-1)' : undefined,
    }}
  />
);
