import { createVideoPlayer, type VideoPlayer, VideoView } from 'expo-video';
import { StyleSheet } from 'react-native';

import type { OpenVideo, VideoDoor, VideoState } from './video.types';

const REPORT_SECONDS = 0.25;

type PlayerVideo = OpenVideo & { player: VideoPlayer };

function open(address: string): PlayerVideo {
  const player = createVideoPlayer(address);
  player.timeUpdateEventInterval = REPORT_SECONDS;
  const listeners = new Set<() => void>();
  let state: VideoState = {
    isPlaying: false,
    isMuted: false,
    position: 0,
    duration: 0,
  };
  function change(to: Partial<VideoState>) {
    state = { ...state, ...to };
    for (const listener of listeners) listener();
  }
  player.addListener('playingChange', ({ isPlaying }) => change({ isPlaying }));
  player.addListener('mutedChange', ({ muted }) => change({ isMuted: muted }));
  player.addListener('sourceLoad', ({ duration }) => change({ duration }));
  player.addListener('timeUpdate', ({ currentTime }) =>
    change({ position: currentTime }),
  );
  return {
    player,
    state: () => state,
    onChange(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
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
    close: () => player.release(),
  };
}

export const video: VideoDoor<PlayerVideo> = {
  open,
  View: ({ video: { player } }) => (
    <VideoView
      player={player}
      nativeControls={false}
      contentFit="contain"
      // The other kind of surface doesn't move with what it stands in.
      surfaceType="textureView"
      style={StyleSheet.absoluteFill}
    />
  ),
};
