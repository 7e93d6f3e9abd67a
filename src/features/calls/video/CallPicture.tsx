import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { useWindowDimensions } from 'react-native';

import { LazyRTCView } from '../../../platform/rtc';
import type { VideoCall } from './useVideoCall';

/** Phones leave a picture black that another screen has covered. */
function useTimesCovered(): number {
  const [times, setTimes] = useState(0);
  useFocusEffect(useCallback(() => () => setTimes((before) => before + 1), []));
  return times;
}

/** Whether a wide window would show no more of an upright picture than a nose. */
function useCutsTooMuch(onPicture: () => void) {
  const window = useWindowDimensions();
  const [isUpright, setIsUpright] = useState(false);
  const note = useCallback(
    (width: number, height: number) => {
      setIsUpright(height > width);
      onPicture();
    },
    [onPicture],
  );
  return { cutsTooMuch: isUpright && window.width > window.height, note };
}

const nothing = () => undefined;

type Props = {
  call: VideoCall;
  whose: 'own' | 'peer';
  isSmall?: boolean;
};

/** Draws nothing where there is no picture. */
export function CallPicture({ call, whose, isSmall = false }: Props) {
  const timesCovered = useTimesCovered();
  const isOwn = whose === 'own';
  const { cutsTooMuch, note } = useCutsTooMuch(
    isOwn ? nothing : call.noteArrival,
  );
  const streamUrl = isOwn ? call.localStreamUrl : call.remoteStreamUrl;
  if (!streamUrl) return null;
  const picture = isOwn ? 'own' : call.remoteVideoVersion;
  // What somebody shows on their screen is read up to its edges.
  const isWhole = cutsTooMuch || (!isOwn && call.remoteScreenSharing);
  return (
    <LazyRTCView
      key={`${timesCovered} ${picture}`}
      streamUrl={streamUrl}
      fit={isWhole && !isSmall ? 'contain' : 'cover'}
      isMirrored={isOwn && call.isMirrored}
      zOrder={isSmall ? 1 : 0}
      onSize={note}
    />
  );
}
