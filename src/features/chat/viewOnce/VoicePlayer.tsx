import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import { useStableCallback } from '../../../components/useStableCallback';
import type { Attachment } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import { formatDuration } from '../../../media/formats';
import { sound as sounds } from '../../../platform/sound';
import { whileHeard } from '../../../services/soundTurn';
import { leftToRight } from '../../../utils/leftToRight';
import { SoundBars } from '../voice/SoundBars';
import { BARS_WIDTH, barsHeard, levelsOf } from '../voice/soundLevels';

/** So that nobody thinks it was cut off. */
const SILENCE_MS = 500;

type Props = {
  /** What `viewAddress` gives. */
  address: string;
  note: Pick<Attachment, 'durationMs' | 'waveform'>;
  onFinished: () => void;
};

/** Plays a voice message by itself, once and without a way back in it. */
export function VoicePlayer({ address, note, onFinished }: Props) {
  const { t } = useTranslation();
  const [sound] = useState(() => sounds.open(address));
  const { isPlaying, position, duration } = useSyncExternalStore(
    sound.onChange,
    sound.state,
  );
  const finish = useStableCallback(onFinished);
  const silence = useRef<ReturnType<typeof setTimeout>>(undefined);

  useEffect(() => {
    const endTurn = whileHeard(sound);
    const unfollow = sound.onEnd(() => {
      silence.current = setTimeout(finish, SILENCE_MS);
    });
    sound.play();
    return () => {
      clearTimeout(silence.current);
      unfollow();
      endTurn();
      sound.close();
    };
  }, [sound, finish]);

  const length = note.durationMs ? note.durationMs / 1_000 : duration;
  const levels = levelsOf(note.waveform);
  const part = length > 0 ? Math.min(1, position / length) : 0;
  return (
    <View style={styles.player}>
      <Pressable
        aria-label={t('viewer', isPlaying ? 'pause' : 'play')}
        onPress={isPlaying ? sound.pause : sound.play}
        style={({ pressed }) => [styles.play, pressed && styles.pressed]}
      >
        <Icon
          name={isPlaying ? 'pause' : 'play'}
          size={36}
          color="#000000"
          style={!isPlaying && styles.triangle}
        />
      </Pressable>
      <View style={styles.bars}>
        <SoundBars
          levels={levels}
          heard={barsHeard(part, levels)}
          heardColor="#FFFFFF"
          color="rgba(255,255,255,0.35)"
        />
      </View>
      <Text style={styles.time}>
        {leftToRight(
          `${formatDuration(position * 1_000)} / ${formatDuration(length * 1_000)}`,
        )}
      </Text>
    </View>
  );
}

const PLAY = 76;

const styles = StyleSheet.create({
  player: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 24 },
  play: {
    width: PLAY,
    height: PLAY,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: PLAY / 2,
    backgroundColor: '#FFFFFF',
  },
  pressed: { opacity: 0.75 },
  triangle: { left: 3 },
  bars: { width: BARS_WIDTH * 1.25 },
  time: {
    color: 'rgba(255,255,255,0.7)',
    fontSize: 14,
    lineHeight: 20,
    fontVariant: ['tabular-nums'],
  },
});
