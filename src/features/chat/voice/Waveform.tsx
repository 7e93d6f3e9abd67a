import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';

import { timeSlider } from '../../../components/timeSlider';
import { t } from '../../../i18n';
import { BARS_WIDTH, barsHeard, levelsOf, SoundBars } from './SoundBars';
import {
  heardPart,
  seekVoice,
  useVoicePlayer,
  type VoiceNote,
} from './voicePlayer';

/** Sooner than the whole message follows the finger. */
const DRAGS = 5;
const SCROLLS = 12;
const LONG_PRESS_MS = 280;

type Props = {
  note: VoiceNote;
  waveform: number[] | null | undefined;
  heardColor: string;
  color: string;
};

/** How a voice message sounds. A finger moves to any part of it. */
export function Waveform({ note, waveform, ...colors }: Props) {
  const [width, setWidth] = useState(BARS_WIDTH);
  const levels = levelsOf(waveform);
  const partAt = (x: number) => {
    const bar = Math.floor((x / width) * levels.length);
    return (bar + 0.5) / levels.length;
  };
  const drag = Gesture.Pan()
    .runOnJS(true)
    .activeOffsetX([-DRAGS, DRAGS])
    .failOffsetY([-SCROLLS, SCROLLS])
    .onUpdate(({ x }) => seekVoice(note, partAt(x), { isHeld: true }))
    .onEnd(({ x }) => seekVoice(note, partAt(x)));
  const tap = Gesture.Tap()
    .runOnJS(true)
    .maxDuration(LONG_PRESS_MS)
    .onEnd(({ x }, isDone) => {
      if (isDone) seekVoice(note, partAt(x));
    });
  return (
    <GestureDetector gesture={Gesture.Race(drag, tap)} touchAction="pan-y">
      <View
        onLayout={({ nativeEvent: { layout } }) =>
          setWidth(Math.max(1, layout.width))
        }
        style={styles.area}
      >
        <Progress note={note} levels={levels} {...colors} />
      </View>
    </GestureDetector>
  );
}

type ProgressProps = Omit<Props, 'waveform'> & { levels: number[] };

/** Drawn anew once for each bar that is reached. */
function Progress({ note, levels, ...colors }: ProgressProps) {
  const heard = useVoicePlayer((state) =>
    barsHeard(heardPart(state, note), levels),
  );
  const duration = (note.durationMs ?? 0) / 1_000;
  return (
    <View
      {...timeSlider({
        label: t('bubble', 'playbackPosition'),
        position: (heard / levels.length) * duration,
        duration,
        onStep(by) {
          const part = heardPart(useVoicePlayer.getState(), note);
          seekVoice(note, part + by / duration);
        },
      })}
    >
      <SoundBars levels={levels} heard={heard} {...colors} />
    </View>
  );
}

const styles = StyleSheet.create({
  area: { height: 32, justifyContent: 'center' },
});
