import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { LazyRTCView } from '../../../platform/rtc';

/** Phones leave a picture black that another screen has covered. */
function useTimesCovered(): number {
  const [times, setTimes] = useState(0);
  useFocusEffect(useCallback(() => () => setTimes((before) => before + 1), []));
  return times;
}

/** Less than this of an upright picture's height is no more than a nose. */
const LEAST = 0.45;

type Props = {
  streamUrl: string;
  /** Another track of the same stream is another picture. */
  version?: string | number;
  isMirrored?: boolean;
  /** Lies over a large one, and is always full. */
  isSmall?: boolean;
  /** What is read up to its edges. */
  isWhole?: boolean;
  onPicture?: () => void;
};

/** Fills what it stands in, unless that would cut too much. */
export function LivePicture({
  streamUrl,
  version = 0,
  isMirrored = false,
  isSmall = false,
  isWhole = false,
  onPicture,
}: Props) {
  const timesCovered = useTimesCovered();
  const [room, setRoom] = useState(1);
  const [slimness, setSlimness] = useState(1);
  const note = useCallback(
    (width: number, height: number) => {
      setSlimness(height / width);
      onPicture?.();
    },
    [onPicture],
  );
  const cutsTooMuch = slimness > 1 && room < LEAST * slimness;
  return (
    <View
      onLayout={({ nativeEvent: { layout } }) =>
        setRoom(layout.height / layout.width)
      }
      style={StyleSheet.absoluteFill}
    >
      <LazyRTCView
        key={`${timesCovered} ${version}`}
        streamUrl={streamUrl}
        fit={(isWhole || cutsTooMuch) && !isSmall ? 'contain' : 'cover'}
        isMirrored={isMirrored}
        zOrder={isSmall ? 1 : 0}
        onSize={note}
      />
    </View>
  );
}
