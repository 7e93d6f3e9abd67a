import { useEvent, useEventListener } from 'expo';
import { useVideoPlayer, VideoView } from 'expo-video';
import { StyleSheet } from 'react-native';

import type { UseVideo } from './video.types';

const REPORT_SECONDS = 0.25;

export const useVideo: UseVideo = (address, { autoPlay, onEnd }) => {
  const player = useVideoPlayer(address, (made) => {
    made.timeUpdateEventInterval = REPORT_SECONDS;
    if (autoPlay) made.play();
  });
  const { isPlaying } = useEvent(player, 'playingChange', {
    isPlaying: player.playing,
  });
  const { muted } = useEvent(player, 'mutedChange', { muted: player.muted });
  const time = useEvent(player, 'timeUpdate');
  const source = useEvent(player, 'sourceLoad');
  useEventListener(player, 'playToEnd', onEnd);

  return {
    view: (
      <VideoView
        player={player}
        nativeControls={false}
        contentFit="contain"
        // The other kind of surface doesn't move with what it stands in.
        surfaceType="textureView"
        style={StyleSheet.absoluteFill}
      />
    ),
    isPlaying,
    isMuted: muted,
    position: time?.currentTime ?? 0,
    duration: source?.duration ?? 0,
    play: () => player.play(),
    pause: () => player.pause(),
    seekTo(position) {
      player.currentTime = position;
    },
    setMuted(isMuted) {
      player.muted = isMuted;
    },
  };
};
