import { type CSSProperties, useEffect, useRef, useState } from 'react';

import type { UseVideo } from './video.types';

const filling: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  objectFit: 'contain',
};

type State = Pick<
  ReturnType<UseVideo>,
  'isPlaying' | 'isMuted' | 'position' | 'duration'
>;

function stateOf(video: HTMLVideoElement): State {
  const { paused, ended, muted, currentTime, duration } = video;
  return {
    isPlaying: !paused && !ended,
    isMuted: muted,
    position: currentTime,
    // What a browser has recorded itself may not tell.
    duration: Number.isFinite(duration) ? duration : 0,
  };
}

export const useVideo: UseVideo = (address, { autoPlay, onEnd }) => {
  const element = useRef<HTMLVideoElement>(null);
  const [state, setState] = useState<State>({
    isPlaying: autoPlay,
    isMuted: false,
    position: 0,
    duration: 0,
  });
  const follow = () => {
    if (element.current) setState(stateOf(element.current));
  };
  // Not allowed, or gone before it began: the button shows that it stands.
  const play = () => void element.current?.play().catch(follow);

  useEffect(() => {
    const video = element.current;
    // Otherwise the sound goes on until the browser clears up.
    return () => video?.pause();
  }, []);

  return {
    view: (
      <video
        ref={element}
        src={address}
        autoPlay={autoPlay}
        playsInline
        disablePictureInPicture
        onPlay={follow}
        onPause={follow}
        onVolumeChange={follow}
        onTimeUpdate={follow}
        onDurationChange={follow}
        onLoadedData={follow}
        onEnded={() => {
          follow();
          onEnd();
        }}
        style={filling}
      />
    ),
    ...state,
    play,
    pause: () => element.current?.pause(),
    seekTo(position) {
      if (element.current) element.current.currentTime = position;
    },
    setMuted(isMuted) {
      if (element.current) element.current.muted = isMuted;
    },
  };
};
