import type { ReactNode } from 'react';

export type ForeignFrameProps = {
  /** Gets the origin of the page that it will stand in. */
  address: (embedder: string) => string;
  /** For screen readers. */
  label: string;
  /** It has loaded, for the first time or again, and hears what is posted. */
  onLoad: (post: (message: string) => void) => void;
  onMessage: (message: string) => void;
};

/**
 * A page of somebody else, as large as what it stands in. It sees nothing of this
 * application, and both talk in messages.
 */
export type ForeignFrame = (props: ForeignFrameProps) => ReactNode;

export const FRAME_MAY =
  'autoplay; encrypted-media; fullscreen; picture-in-picture';
/** Whose page it is may be asked for, the address never. */
export const FRAME_REFERRER = 'strict-origin-when-cross-origin';
