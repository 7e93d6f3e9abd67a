import { LivePicture } from '../kit/LivePicture';
import type { VideoCall } from './useVideoCall';

type Props = {
  call: VideoCall;
  whose: 'own' | 'peer';
  isSmall?: boolean;
};

/** Draws nothing where there is no picture. */
export function CallPicture({ call, whose, isSmall = false }: Props) {
  const isOwn = whose === 'own';
  const streamUrl = isOwn ? call.localStreamUrl : call.remoteStreamUrl;
  if (!streamUrl) return null;
  return (
    <LivePicture
      streamUrl={streamUrl}
      version={isOwn ? 'own' : call.remoteVideoVersion}
      isMirrored={isOwn && call.isMirrored}
      isSmall={isSmall}
      isWhole={!isOwn && call.remoteScreenSharing}
      onPicture={isOwn ? undefined : call.noteArrival}
    />
  );
}
