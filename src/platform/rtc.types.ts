import type { ReactNode } from 'react';

export type StreamViewProps = {
  /** The call store's `localStreamUrl` or `remoteStreamUrl`. */
  streamUrl: string;
  /** `cover` fills the room and cuts, `contain` shows the whole picture. */
  fit: 'cover' | 'contain';
  isMirrored?: boolean;
  /** On phones, pictures with a higher one lie over the others. */
  zOrder?: number;
  /** Tells the picture's own size, now and whenever it changes. */
  onSize?: (width: number, height: number) => void;
};

/** Fills what it stands in. */
export type StreamView = (props: StreamViewProps) => ReactNode;

export type CameraFacing = 'user' | 'environment';

/**
 * Sound and picture between phones, in the words of browsers. Nothing of it loads
 * before the first call.
 */
export interface Rtc {
  connect(settings: RTCConfiguration): RTCPeerConnection;
  openDevices(wanted: MediaStreamConstraints): Promise<MediaStream>;
  /** Fails where the person refuses. */
  openScreen(): Promise<MediaStream>;
  /** Looks the other way; not every camera can by itself, so the track may be new. */
  turnCamera(
    track: MediaStreamTrack,
    facing: CameraFacing,
  ): Promise<MediaStreamTrack>;
  /** What this phone can send, by its own preference. */
  videoCodecs(): RTCRtpCodec[];
  /** What `LazyRTCView` draws. */
  addressOf(stream: MediaStream): string;
  /** Lets it be heard, until the returned function is called. */
  playSound(stream: MediaStream): () => void;
  /**
   * Shows it in a window of its own above all programs, until it is released. In
   * answer to a tap, and only where `callDevice` doesn't shrink the application.
   */
  showAbovePrograms(streamUrl: string): void;
  /** Nobody uses it any more. Microphone, camera and screen go off. */
  release(stream: MediaStream): void;
}
