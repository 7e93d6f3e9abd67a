import type { ReactNode } from 'react';

/** Times are in seconds. */
export type VideoState = {
  isPlaying: boolean;
  isMuted: boolean;
  position: number;
  /** 0 until it is known. */
  duration: number;
};

export interface OpenVideo {
  /** The same object until something has changed. */
  state(): VideoState;
  onChange(listener: () => void): () => void;
  onEnd(listener: () => void): () => void;
  play(): void;
  pause(): void;
  seekTo(position: number): void;
  setMuted(isMuted: boolean): void;
  /** It isn't used again. */
  close(): void;
}

export type VideoDoor<Video extends OpenVideo = OpenVideo> = {
  open(address: string): Video;
  /** The whole picture, as large as what it stands in. Without any buttons. */
  View: (props: { video: Video }) => ReactNode;
};
