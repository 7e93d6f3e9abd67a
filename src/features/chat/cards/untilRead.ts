const AGAIN_MS = 10_000;

/** For what changes seldom: read whenever it comes into view, and again if that failed. */
export const untilRead = (item: unknown): number | null =>
  item === null ? AGAIN_MS : null;
