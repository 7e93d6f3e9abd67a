/** What is kept of a video, in milliseconds from its beginning. */
export type TrimWindow = { start: number; end: number };
export type Edge = keyof TrimWindow;

export const SHORTEST_MS = 1_000;
/** A handle this close to the video's end was meant to stand there. */
const SAME_MS = 50;

/** One handle moves, and stops before it comes too close to the other. */
export function moveEdge(
  { start, end }: TrimWindow,
  edge: Edge,
  to: number,
  durationMs: number,
): TrimWindow {
  'worklet';
  return edge === 'start'
    ? { start: Math.max(0, Math.min(to, end - SHORTEST_MS)), end }
    : { start, end: Math.min(durationMs, Math.max(to, start + SHORTEST_MS)) };
}

export const isWhole = (
  { start, end }: TrimWindow,
  durationMs: number,
): boolean => start <= 0 && end >= durationMs - SAME_MS;
