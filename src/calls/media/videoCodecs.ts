import { rtc } from '../../platform/rtc';

type VideoQuality = { maxBitrate: number; maxFramerate: number };

const H264 = 'video/h264';

/** H.264 first, which phones encode without their processor. Null: no wish. */
function orderVideoCodecs<Codec extends { mimeType: string }>(
  codecs: Codec[],
): Codec[] | null {
  const isH264 = ({ mimeType }: Codec) => mimeType.toLowerCase() === H264;
  if (!codecs.some(isH264)) return null;
  return [
    ...codecs.filter(isH264),
    ...codecs.filter((codec) => !isH264(codec)),
  ];
}

const sends = ({ currentDirection, receiver }: RTCRtpTransceiver) =>
  receiver.track.kind === 'video' && !!currentDirection?.startsWith('send');

/**
 * Also one that has nothing to send just now: the other phone shows only the first
 * picture that it was ever sent, and a new sender would bring a second.
 */
export const videoSenderOf = (connection: RTCPeerConnection) =>
  connection.getSenders().find(({ track }) => track?.kind === 'video') ??
  connection.getTransceivers().find(sends)?.sender;

export function preferHardwareVideo(connection: RTCPeerConnection): void {
  try {
    const transceiver = connection
      .getTransceivers()
      .find(({ receiver }) => receiver.track.kind === 'video');
    const codecs = orderVideoCodecs(rtc.videoCodecs());
    if (codecs) transceiver?.setCodecPreferences(codecs);
  } catch (error) {
    console.warn('[calls] Could not set the video codec order:', error);
  }
}

/** Changes how something is sent, as far as the phone lets itself be told. */
export async function changeEncoding(
  sender: RTCRtpSender | undefined,
  changes: RTCRtpEncodingParameters,
  preference?: RTCDegradationPreference,
): Promise<void> {
  try {
    const parameters = sender?.getParameters();
    if (!sender || !parameters) return;
    const [first = {}, ...others] = parameters.encodings ?? [];
    parameters.encodings = [Object.assign(first, changes), ...others];
    if (preference) parameters.degradationPreference = preference;
    await sender.setParameters(parameters);
  } catch (error) {
    console.warn('[calls] Could not tune an encoder:', error);
  }
}

/** Rather less sharp than jerky. */
export const tuneVideoEncoding = (
  connection: RTCPeerConnection,
  quality: VideoQuality,
): Promise<void> =>
  changeEncoding(videoSenderOf(connection), quality, 'maintain-framerate');
