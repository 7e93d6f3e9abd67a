/*
 * Plays one video with its own controls: a button in the middle, and a bar with times, a seek bar
 * and sound. The opened video is an outside store whose state drives what is drawn, while presses
 * go back to it as play, pause, seek and mute. Local state holds only whether the controls are
 * shown and which moment is being sought. Effects tie the video to the component's life, hide the
 * controls after a while of playing, and tell the parent when they come or go.
 */
import { LinearGradient } from 'expo-linear-gradient';
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { IconButton } from '../../../components/IconButton';
import { LeftToRight } from '../../../components/LeftToRight';
import { Pressable } from '../../../components/Pressable';
import { useStableCallback } from '../../../components/useStableCallback';
import { useTimeToAct } from '../../../components/useTimeToAct';
import { useTranslation } from '../../../i18n';
import { video as videos } from '../../../platform/video';
import { whileHeard } from '../../../services/soundTurn';
import { isAppInFront } from '../../../services/visibleChat';
import { spacing } from '../../../theme/tokens';
import { SeekBar } from './SeekBar';
import { playTime } from './playTime';

const SHOWN_MS = 2_800;
/** Paused this close to its end, a video begins anew. */
const NEAR_END = 0.25;
/**
 * The largest sideways way, in layout units, that still counts as a tap.
 */
const MOVES = 8;

type Props = {
  /** What `viewAddress` gives. */
  address: string;
  autoPlay?: boolean;
  /** Kept free under the controls. */
  bottomInset?: number;
  /** While the person looks for a moment, nothing else may follow the finger. */
  onSeekingChange?: (isSeeking: boolean) => void;
  onControlsChange?: (areShown: boolean) => void;
};

/** Every video of the application plays with these controls. */
export const VideoPlayer = (props: Props) => (
  <Player key={props.address} {...props} />
);

/**
 * Opens its video once, as the first value of a state, so a new address would not reach a mounted
 * instance. The key set by VideoPlayer therefore mounts a new one for each address.
 */
function Player({
  address,
  autoPlay = false,
  bottomInset = 0,
  onSeekingChange,
  onControlsChange,
}: Props) {
  const { t } = useTranslation();
  const [areShown, setAreShown] = useState(true);
  // Seconds, or null when nothing is sought. While set, it replaces the played position on the bar
  // and in the time, and keeps the controls from hiding.
  const [sought, setSought] = useState<number | null>(null);
  // Set at the end and cleared by the next press of play; a ref is enough, since nothing drawn
  // depends on it.
  const isOver = useRef(false);
  const pressedAt = useRef(0);
  const [video] = useState(() => videos.open(address));
  const state = useSyncExternalStore(video.onChange, video.state);
  const { isPlaying, isMuted, duration } = state;
  const position = sought ?? state.position;
  const isSeeking = sought !== null;
  // Null means that the controls do not hide by themselves.
  const shownMs = useTimeToAct(SHOWN_MS);

  useEffect(() => {
    const endTurn = whileHeard(video);
    // It may have come while its person was away.
    if (autoPlay && isAppInFront()) video.play();
    // The turn is ended first, while the video it was taken for is still open.
    return () => {
      endTurn();
      video.close();
    };
  }, [video, autoPlay]);
  useEffect(
    () =>
      video.onEnd(() => {
        // Remembered here because the position reported after the end need not lie within NEAR_END
        // of the duration.
        isOver.current = true;
        setAreShown(true);
      }),
    [video],
  );

  // The effects below depend on this function. Were it new on each render, the cleanup that
  // reports true would run each time and contradict what is really shown.
  const tellControls = useStableCallback((shown: boolean) =>
    onControlsChange?.(shown),
  );
  useEffect(() => tellControls(areShown), [areShown, tellControls]);
  // What comes next has none that could hide.
  useEffect(() => () => tellControls(true), [tellControls]);
  // A change of any dependency clears the timer, so letting go of the bar or playing on gives the
  // full time anew. Paused, the controls stay.
  useEffect(() => {
    if (!areShown || !isPlaying || isSeeking || shownMs === null) return;
    const timer = setTimeout(() => setAreShown(false), shownMs);
    return () => clearTimeout(timer);
  }, [areShown, isPlaying, isSeeking, shownMs]);

  function togglePlay() {
    if (isPlaying) {
      video.pause();
      setAreShown(true);
      return;
    }
    // With a duration of 10, playing from 9.8 starts over, as it is past 9.75, while 9.7 goes on.
    // A duration of 0 is left out, or position 0 would count as near the end.
    const isNearEnd = duration > 0 && position >= duration - NEAR_END;
    if (isOver.current || isNearEnd) video.seekTo(0);
    isOver.current = false;
    video.play();
  }

  const playLabel = t('viewer', isPlaying ? 'pause' : 'play');
  return (
    <View style={styles.frame}>
      <videos.View video={video} />
      <Pressable
        aria-label={t('editor', areShown ? 'hideControls' : 'showControls')}
        onPressIn={({ nativeEvent }) => {
          // Kept from the press down, as onPress gives only where the finger was lifted.
          pressedAt.current = nativeEvent.pageX;
        }}
        onPress={({ nativeEvent }) => {
          // A mouse that has turned the page presses as well.
          const moved = Math.abs(nativeEvent.pageX - pressedAt.current);
          // A way of 8 still toggles and 9 does not. In this negated form a NaN, from an event
          // without a position, toggles too.
          if (!(moved > MOVES)) setAreShown(!areShown);
        }}
        style={StyleSheet.absoluteFill}
      />
      {(areShown || !isPlaying) && (
        <Pressable
          aria-label={playLabel}
          onPress={togglePlay}
          style={({ pressed }) => [styles.play, pressed && styles.pressed]}
        >
          <Icon name={isPlaying ? 'pause' : 'play'} size={34} color="#FFFFFF" />
        </Pressable>
      )}
      {areShown && (
        <LeftToRight style={styles.controls}>
          <LinearGradient
            colors={['transparent', 'rgba(0,0,0,0.55)']}
            style={[styles.bar, { paddingBottom: bottomInset + 10 }]}
          >
            <IconButton
              icon={isPlaying ? 'pause' : 'play'}
              label={playLabel}
              tint="#FFFFFF"
              onPress={togglePlay}
            />
            <Text style={styles.time}>{playTime(position)}</Text>
            <SeekBar
              position={position}
              duration={duration}
              isHeld={isSeeking}
              onHold={(isHeld) => onSeekingChange?.(isHeld)}
              onSeek={setSought}
              onChoose={video.seekTo}
            />
            <Text style={styles.time}>{playTime(duration)}</Text>
            <IconButton
              icon={isMuted ? 'volume-mute' : 'volume-high'}
              label={isMuted ? t('editor', 'soundOn') : t('call', 'mute')}
              tint="#FFFFFF"
              onPress={() => video.setMuted(!isMuted)}
            />
          </LinearGradient>
        </LeftToRight>
      )}
    </View>
  );
}

const PLAY = 72;

const styles = StyleSheet.create({
  frame: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    alignSelf: 'stretch',
  },
  play: {
    width: PLAY,
    height: PLAY,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: PLAY / 2,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
  pressed: { backgroundColor: 'rgba(0,0,0,0.75)' },
  controls: { position: 'absolute', left: 0, right: 0, bottom: 0 },
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    paddingTop: spacing.xl,
    paddingHorizontal: spacing.sm,
  },
  time: {
    minWidth: 38,
    color: '#FFFFFF',
    fontSize: 12,
    fontVariant: ['tabular-nums'],
    textAlign: 'center',
  },
});
