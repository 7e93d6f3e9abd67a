import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';

import { timeSlider } from '../../../components/timeSlider';
import { useTranslation } from '../../../i18n';

/** A finger that rests is still meant for the moment under it. */
const LONG_TAP_MS = 60_000;

type Props = {
  position: number;
  duration: number;
  isHeld: boolean;
  onHold: (isHeld: boolean) => void;
  /** Where the finger is; null when it has gone. */
  onSeek: (position: number | null) => void;
  onChoose: (position: number) => void;
};

/** Shows the moment of a video, and takes a finger to another one. */
export function SeekBar({
  position,
  duration,
  isHeld,
  onHold,
  onSeek,
  onChoose,
}: Props) {
  const { t } = useTranslation();
  const [width, setWidth] = useState(1);
  const part = duration > 0 ? Math.min(1, Math.max(0, position / duration)) : 0;
  const timeAt = (x: number) => duration * Math.min(1, Math.max(0, x / width));
  const choose = ({ x }: { x: number }, isDone: boolean) => {
    if (isDone) onChoose(timeAt(x));
  };

  const drag = Gesture.Pan()
    .runOnJS(true)
    .minDistance(0)
    .onBegin(({ x }) => {
      onHold(true);
      onSeek(timeAt(x));
    })
    .onUpdate(({ x }) => onSeek(timeAt(x)))
    .onEnd(choose)
    .onFinalize(() => {
      onSeek(null);
      onHold(false);
    });
  const tap = Gesture.Tap()
    .runOnJS(true)
    .maxDuration(LONG_TAP_MS)
    .onEnd(choose);

  return (
    <GestureDetector gesture={Gesture.Race(drag, tap)} touchAction="none">
      <View
        {...timeSlider({
          label: t('editor', 'seek'),
          position,
          duration,
          onStep: (by) =>
            onChoose(Math.min(duration, Math.max(0, position + by))),
        })}
        onLayout={({ nativeEvent: { layout } }) =>
          setWidth(Math.max(1, layout.width))
        }
        style={styles.area}
      >
        <View style={styles.whole} />
        <View style={[styles.past, { width: part * width }]} />
        <View
          style={[
            styles.knob,
            isHeld && styles.held,
            { left: part * width - (isHeld ? HELD : KNOB) / 2 },
          ]}
        />
      </View>
    </GestureDetector>
  );
}

const KNOB = 14;
const HELD = 20;

const styles = StyleSheet.create({
  area: { flex: 1, height: 32, justifyContent: 'center' },
  whole: {
    height: 3,
    borderRadius: 2,
    backgroundColor: 'rgba(255,255,255,0.35)',
  },
  past: {
    position: 'absolute',
    left: 0,
    height: 3,
    borderRadius: 2,
    backgroundColor: '#FFFFFF',
  },
  knob: {
    position: 'absolute',
    width: KNOB,
    height: KNOB,
    borderRadius: KNOB / 2,
    backgroundColor: '#FFFFFF',
  },
  held: { width: HELD, height: HELD, borderRadius: HELD / 2 },
});
