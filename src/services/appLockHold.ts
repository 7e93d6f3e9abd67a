/** Coming back from the system takes a moment longer than its answer. */
const GRACE_MS = 3_000;

let holds = 0;
let releasedAt = 0;

/**
 * Runs what sends the person into a window of the system or of another
 * application, so that coming back doesn't count as having been away.
 */
export async function withAppLockHeld<Result>(
  task: () => Promise<Result>,
): Promise<Result> {
  holds += 1;
  try {
    return await task();
  } finally {
    holds -= 1;
    releasedAt = Date.now();
  }
}

export const isAppLockHeld = (now = Date.now()): boolean =>
  holds > 0 || now - releasedAt < GRACE_MS;
