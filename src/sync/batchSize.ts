/** An answer that takes longer than this is too large for the line. */
const GOOD_MS = 10_000;
export const MOST_ROWS = 400;
const FEWEST_ROWS = 20;

/**
 * How many rows to ask for next, when so many took so long. What runs into the
 * time limit would otherwise do so again and again, and bring nothing.
 */
export function nextBatchSize(
  rows: number,
  tookMs: number,
  fewest = FEWEST_ROWS,
): number {
  const fitting = Math.round((rows * GOOD_MS) / Math.max(tookMs, 1));
  return Math.min(MOST_ROWS, Math.max(fewest, fitting));
}
