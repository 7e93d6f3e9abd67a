import { postMediaStatus, postStatus } from './post/postStatus';

const listeners = new Set<() => void>();

/** Hears when statuses have changed, and shares new ones. */
export const StatusService = {
  /** While somebody is signed in. Returns what stops it. */
  init: (): (() => void) => () => undefined,
  /** Runs when what is known of statuses may be out of date. */
  subscribe(listener: () => void): () => void {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
  postStatus,
  postMediaStatus,
};
