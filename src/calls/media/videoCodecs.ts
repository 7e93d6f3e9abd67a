import { rtc } from '../../platform/rtc';

export type VideoQuality = { maxBitrate: number; maxFramerate: number };

const H264 = 'video/h264';

/** H.264 first, which phones encode without their processor. Null: no wish. */
export function orderVideoCodecs<Codec extends { mimeType: string }>(
  codecs: Codec[],
): Codec[] | null {
  const isH264 = ({ mimeType }: Codec) => mimeType.toLowerCase() === H264;
  if (!codecs.some(isH264)) return null;
  return [
    ...codecs.filter(isH264),
    ...codecs.filter((codec) => !isH264(codec)),
  ];
}

export const videoSenderOf = (connection: RTCPeerConnection) =>
  connection.getSenders().find(({ track }) => track?.kind === 'video');

export function preferHardwareVideo(connection: RTCPeerConnection): void {
  try {
    const transceiver = connection
      .getTransceivers()
      .find(({ sender }) => sender.track?.kind === 'video');
    const codecs = orderVideoCodecs(rtc.videoCodecs());
    if (codecs) transceiver?.setCodecPreferences(codecs);
  } catch (error) {
    console.warn('[calls] Could not set the video codec order:', error);
  }
}

/** Rather less sharp than jerky. */
export async function tuneVideoEncoding(
  connection: RTCPeerConnection,
  quality: VideoQuality,
): Promise<void> {
  try {
    const sender = videoSenderOf(connection);
    const parameters = sender?.getParameters();
    if (!sender || !parameters) return;
    const [first = {}, ...others] = parameters.encodings ?? [];
    parameters.encodings = [Object.assign(first, quality), ...others];
    parameters.degradationPreference = 'maintain-framerate';
    await sender.setParameters(parameters);
  } catch (error) {
    console.warn('[calls] Could not tune the video encoder:', error);
  }
}
