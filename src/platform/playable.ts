/** Times are in seconds. */
export type PlayState = {
  isPlaying: boolean;
  position: number;
  /** 0 until it is known. */
  duration: number;
};

export const STILL: PlayState = { isPlaying: false, position: 0, duration: 0 };

/** An open file that plays: a sound or a video. */
export interface Playable<State extends PlayState = PlayState> {
  /** The same object until something has changed. */
  state(): State;
  onChange(listener: () => void): () => void;
  onEnd(listener: () => void): () => void;
  play(): void;
  pause(): void;
  seekTo(position: number): void;
  /** It isn't used again. */
  close(): void;
}
