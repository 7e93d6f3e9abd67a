import { createVideoPlayer, type VideoPlayer, VideoView } from 'expo-video';
import { Platform, StyleSheet } from 'react-native';
import { createStore } from 'zustand/vanilla';

import { STILL } from './playable';
import type { OpenVideo, VideoDoor, VideoState } from './video.types';

const REPORT_SECONDS = 0.25;

/**
 * Other applications' music is softer during a video. Before Android 8 the package
 * would leave it so for good: there it goes on as it is.
 */
const OTHER_SOUND =
  Number(Platform.Version) < 26 ? 'mixWithOthers' : 'duckOthers';

type PlayerVideo = OpenVideo & {
  player: VideoPlayer;
  /** Only the view knows. */
  notePicture: () => void;
};

function open(address: string): PlayerVideo {
  const player = createVideoPlayer(address);
  player.timeUpdateEventInterval = REPORT_SECONDS;
  player.audioMixingMode = OTHER_SOUND;
  const store = createStore<VideoState>()(() => ({
    ...STILL,
    isMuted: false,
    hasPicture: false,
    hasFailed: false,
  }));
  const change = (to: Partial<VideoState>) => store.setState(to);
  player.addListener('playingChange', ({ isPlaying }) => change({ isPlaying }));
  player.addListener('mutedChange', ({ muted }) => change({ isMuted: muted }));
  player.addListener('statusChange', ({ status }) =>
    change({ hasFailed: status === 'error' }),
  );
  player.addListener('sourceLoad', ({ duration }) => change({ duration }));
  player.addListener('timeUpdate', ({ currentTime }) =>
    change({ position: currentTime }),
  );
  return {
    player,
    notePicture: () => change({ hasPicture: true }),
    state: store.getState,
    onChange: store.subscribe,
    onEnd(listener) {
      const subscription = player.addListener('playToEnd', listener);
      return () => subscription.remove();
    },
    play: () => player.play(),
    pause: () => player.pause(),
    seekTo(position) {
      player.currentTime = position;
      change({ position });
    },
    setMuted(isMuted) {
      player.muted = isMuted;
    },
    setSeeking(isSeeking) {
      player.scrubbingModeOptions = { scrubbingModeEnabled: isSeeking };
    },
    close: () => player.release(),
  };
}

export const video: VideoDoor<PlayerVideo> = {
  open,
  View: ({ video: { player, notePicture } }) => (
    <VideoView
      player={player}
      nativeControls={false}
      contentFit="contain"
      onFirstFrameRender={notePicture}
      // The other kind of surface doesn't move with what it stands in.
      surfaceType="textureView"
      style={StyleSheet.absoluteFill}
    />
  ),
};
