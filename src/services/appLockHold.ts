import { returnCover } from '../platform/returnCover';
import { steadyClock } from '../platform/steadyClock';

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
  const endHold = returnCover.holdOff();
  try {
    return await task();
  } finally {
    holds -= 1;
    endHold();
    releasedAt = steadyClock.now();
  }
}

export function isAppLockHeld(now = steadyClock.now()): boolean {
  const passed = now - releasedAt;
  // Less than nothing has passed where the clock was set back.
  return holds > 0 || (passed >= 0 && passed < GRACE_MS);
}
