import type { ReactNode } from 'react';

export type StreamViewProps = {
  /** The call store's `localStreamUrl` or `remoteStreamUrl`. */
  streamUrl: string;
  /** `cover` fills the room and cuts, `contain` shows the whole picture. */
  fit: 'cover' | 'contain';
  isMirrored?: boolean;
  /** On phones, pictures with a higher one lie over the others. */
  zOrder?: number;
};

/** Fills what it stands in. */
export type StreamView = (props: StreamViewProps) => ReactNode;
