import type { ReactNode } from 'react';

import type { Playable, PlayState } from './playable';

export type VideoState = PlayState & {
  isMuted: boolean;
  /** Its first picture stands. */
  hasPicture: boolean;
  /** It can't be played, or no further. */
  hasFailed: boolean;
};

export interface OpenVideo extends Playable<VideoState> {
  setMuted(isMuted: boolean): void;
  /** While a finger looks for a moment, its picture comes sooner. */
  setSeeking(isSeeking: boolean): void;
}

export type VideoDoor<Video extends OpenVideo = OpenVideo> = {
  /** `orSilent`: rather than not at all, where nobody has touched the page yet. */
  open(address: string, options?: { orSilent?: boolean }): Video;
  /** The whole picture, as large as what it stands in. Without any buttons. */
  View: (props: { video: Video }) => ReactNode;
};
