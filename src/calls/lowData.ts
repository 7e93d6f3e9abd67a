import { changeEncoding } from './media/videoCodecs';

const VOICE = { low: 14_000, normal: 40_000 };
const SMALL_PICTURE = {
  maxBitrate: 120_000,
  maxFramerate: 12,
  scaleResolutionDownBy: 3,
};

const senderOf = (connection: RTCPeerConnection, kind: 'audio' | 'video') =>
  connection.getSenders().find(({ track }) => track?.kind === kind);

/** Makes voice and picture as small as a satellite wants them, or normal again. */
export async function applyLowData(
  connection: RTCPeerConnection,
  isLow: boolean,
  tuneVideo: () => Promise<void>,
): Promise<void> {
  const maxBitrate = isLow ? VOICE.low : VOICE.normal;
  await changeEncoding(senderOf(connection, 'audio'), { maxBitrate });
  const video = senderOf(connection, 'video');
  if (!video) return;
  if (isLow) return changeEncoding(video, SMALL_PICTURE, 'balanced');
  await changeEncoding(video, { scaleResolutionDownBy: 1 });
  await tuneVideo();
}
