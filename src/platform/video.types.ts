import type { ReactNode } from 'react';

/** Times are in seconds. */
export type Video = {
  /** The whole picture, as large as what it stands in. Without any buttons. */
  view: ReactNode;
  isPlaying: boolean;
  isMuted: boolean;
  position: number;
  /** 0 until it is known. */
  duration: number;
  play: () => void;
  pause: () => void;
  seekTo: (position: number) => void;
  setMuted: (isMuted: boolean) => void;
};

/** It plays only while the component is there that asks for it. */
export type UseVideo = (
  address: string,
  options: { autoPlay: boolean; onEnd: () => void },
) => Video;
