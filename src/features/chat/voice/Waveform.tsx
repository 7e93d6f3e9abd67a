import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import Svg, { Path } from 'react-native-svg';

import { timeSlider } from '../../../components/timeSlider';
import { t } from '../../../i18n';
import {
  heardPart,
  seekVoice,
  useVoicePlayer,
  type VoiceNote,
} from './voicePlayer';

/** For a recording of which no loudness is known. */
const FLAT = Array<number>(48).fill(0);
const HIGHEST = 22;
const LOWEST = 3;
const PITCH = 4;
/** Where there is room. */
export const WAVEFORM_WIDTH = FLAT.length * PITCH;
const STROKE = 2.4;

/** Sooner than the whole message follows the finger. */
const DRAGS = 5;
const SCROLLS = 12;
const LONG_PRESS_MS = 280;

/** Bars between two places, as one line each. */
function bars(levels: number[], from: number, to: number): string {
  let path = '';
  for (let bar = from; bar < to; bar += 1) {
    const height = Math.max(LOWEST, ((levels[bar] ?? 0) / 100) * HIGHEST);
    const half = (height - STROKE) / 2;
    path += `M${(bar + 0.5) * PITCH} ${HIGHEST / 2 - half}v${2 * half}`;
  }
  return path;
}

type Props = {
  note: VoiceNote;
  /** How loud it is from part to part, 0 to 100. */
  waveform: number[] | null;
  heardColor: string;
  color: string;
};

/**
 * How a voice message sounds, and how much of it was heard; from left to right
 * in every language. A finger moves along it.
 */
export function Waveform({ note, waveform, ...colors }: Props) {
  const [width, setWidth] = useState(WAVEFORM_WIDTH);
  const levels = waveform?.length ? waveform : FLAT;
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
        <Bars note={note} levels={levels} {...colors} />
      </View>
    </GestureDetector>
  );
}

type BarsProps = Omit<Props, 'waveform'> & { levels: number[] };

/** Drawn anew once for each bar that is reached. */
function Bars({ note, levels, heardColor, color }: BarsProps) {
  const count = levels.length;
  const heard = useVoicePlayer((state) =>
    Math.floor(heardPart(state, note) * count + 0.5),
  );
  const duration = (note.durationMs ?? 0) / 1_000;
  return (
    <View
      {...timeSlider({
        label: t('bubble', 'playbackPosition'),
        position: (heard / count) * duration,
        duration,
        onStep(by) {
          const part = heardPart(useVoicePlayer.getState(), note);
          seekVoice(note, part + by / duration);
        },
      })}
    >
      <Svg
        width="100%"
        height={HIGHEST}
        viewBox={`0 0 ${count * PITCH} ${HIGHEST}`}
        preserveAspectRatio="none"
      >
        <Path
          d={bars(levels, heard, count)}
          stroke={color}
          strokeWidth={STROKE}
          strokeLinecap="round"
        />
        <Path
          d={bars(levels, 0, heard)}
          stroke={heardColor}
          strokeWidth={STROKE}
          strokeLinecap="round"
        />
      </Svg>
    </View>
  );
}

const styles = StyleSheet.create({
  area: { height: 32, justifyContent: 'center' },
});
