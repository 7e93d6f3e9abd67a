import { isLive, type Status } from '../status';

/** What one person shares, the oldest first, and which of it is shown. */
export type Playlist = { statuses: Status[]; at: number };

export const livePlaylist = (statuses: Status[], now: Date): Playlist => ({
  statuses: statuses.filter((status) => isLive(status, now)),
  at: 0,
});

/** The same with what the server has now. What was deleted is passed over. */
export function refreshed(
  { statuses, at }: Playlist,
  fresh: Status[],
): Playlist {
  const current = statuses[at];
  if (!current) return { statuses: fresh, at: Math.min(at, fresh.length) };
  const place = fresh.findIndex(
    ({ id, createdAt }) =>
      id === current.id ||
      Date.parse(createdAt) > Date.parse(current.createdAt),
  );
  return { statuses: fresh, at: place === -1 ? fresh.length : place };
}

/** Null when nothing is left there whose day isn't over. */
export function turned(
  { statuses, at }: Playlist,
  by: 1 | -1,
  now: Date,
): Playlist | null {
  const current = statuses[at];
  const left = statuses.filter(
    (status) => status === current || isLive(status, now),
  );
  const next = (current ? left.indexOf(current) : left.length) + by;
  return left[next] ? { statuses: left, at: next } : null;
}

/** Null when nothing is left. */
export function without({ statuses, at }: Playlist, id: string) {
  const left = statuses.filter((status) => status.id !== id);
  // Somebody may have gone on before the server had deleted it.
  const place = statuses.slice(0, at).filter((status) => status.id !== id);
  return left.length > 0
    ? { statuses: left, at: Math.min(place.length, left.length - 1) }
    : null;
}
