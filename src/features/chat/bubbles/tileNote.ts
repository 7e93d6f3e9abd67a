import type { SyncStatus } from '../../../database/records';

/** How a file's way to this phone stands. */
export type Fetching = 'running' | 'waitsForTap' | 'failed';

/** What a tile says about its picture. */
export type TileNote =
  | 'sending'
  | 'loading'
  | 'onItsWay'
  | 'waitsForTap'
  | 'tapRetry'
  | 'gone'
  | 'unreadable';

type Facts = {
  /** The server has told of the file, or it is this phone's own. */
  isAnnounced: boolean;
  isHere: boolean;
  /** It is here, and nothing can be drawn of it. */
  isUnreadable?: boolean;
  /** Of the message. */
  status: SyncStatus;
  /** The message has been there for a while. */
  isLate: boolean;
  /** The server no longer has the file. */
  isGone: boolean;
  fetching: Fetching;
};

/** Null when there is nothing to say: the picture is here. */
export function tileNote({
  isAnnounced,
  isHere,
  isUnreadable = false,
  status,
  isLate,
  isGone,
  fetching,
}: Facts): TileNote | null {
  if (status === 'sending') return 'sending';
  if (status === 'failed') return 'tapRetry';
  if (isHere) return isUnreadable ? 'unreadable' : null;
  if (!isAnnounced) return isLate ? 'onItsWay' : 'loading';
  if (fetching === 'failed') return isGone ? 'gone' : 'tapRetry';
  return fetching === 'waitsForTap' ? 'waitsForTap' : 'loading';
}
