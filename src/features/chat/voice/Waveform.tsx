/*
 * Shows a voice message as bars and lets a finger or a screen reader move the place in it. The
 * player's store holds that place: the bars read it as a number of heard bars, while drags, taps
 * and slider steps change it through seekVoice. The touch layer lies over the bars and is mounted
 * only once the chat is opened.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';

import { timeSlider } from '../../../components/timeSlider';
import { t } from '../../../i18n';
import { useIsOpened } from '../openChat/afterOpening';
import { SoundBars } from './SoundBars';
import { BARS_WIDTH, barsHeard, levelsOf } from './soundLevels';
import {
  heardPart,
  seekVoice,
  useVoicePlayer,
  type VoiceNote,
} from './voicePlayer';

/** Sooner than the whole message follows the finger. */
const DRAGS = 5;
/**
 * Moving this far up or down first ends the drag, which leaves the finger to the scrolling list.
 */
const SCROLLS = 12;
/**
 * A finger that stays longer is no tap, so a long press doesn't move the place.
 */
const LONG_PRESS_MS = 280;

type Props = {
  note: VoiceNote;
  waveform: number[] | null | undefined;
  heardColor: string;
  color: string;
};

/** How a voice message sounds, drawn anew once for each bar that is reached. */
export function Waveform({ note, waveform, ...colors }: Props) {
  const levels = levelsOf(waveform);
  const heard = useVoicePlayer((state) =>
    barsHeard(heardPart(state, note), levels),
  );
  const isOpened = useIsOpened();
  return (
    <View style={styles.area}>
      <SoundBars levels={levels} heard={heard} {...colors} />
      {isOpened && (
        <TouchArea note={note} count={levels.length} heard={heard} />
      )}
    </View>
  );
}

type TouchProps = { note: VoiceNote; count: number; heard: number };

/** Takes a finger to any part of it. */
function TouchArea({ note, count, heard }: TouchProps) {
  // The full width serves until the layout is measured; that is kept at 1 or more, as partAt
  // divides by it.
  const [width, setWidth] = useState(BARS_WIDTH);
  const duration = (note.durationMs ?? 0) / 1_000;
  // Gives the middle of the touched bar, so that this bar counts as heard. With 50 bars on 200
  // points, x = 41 falls on index 10 and gives 0.21, which barsHeard turns into 11.
  const partAt = (x: number) => (Math.floor((x / width) * count) + 0.5) / count;
  // Seeks are marked as held while the finger moves; the last one, without the mark, lets go.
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
        {...timeSlider({
          label: t('bubble', 'playbackPosition'),
          position: (heard / count) * duration,
          duration,
          onStep(by) {
            // Read at the moment of the step, since `heard` is rounded to whole bars. Five seconds
            // in a message of 48 add about 0.104.
            const part = heardPart(useVoicePlayer.getState(), note);
            seekVoice(note, part + by / duration);
          },
        })}
        onLayout={({ nativeEvent: { layout } }) =>
          setWidth(Math.max(1, layout.width))
        }
        style={StyleSheet.absoluteFill}
      />
    </GestureDetector>
  );
}

const styles = StyleSheet.create({
  area: { height: 32, justifyContent: 'center' },
});
