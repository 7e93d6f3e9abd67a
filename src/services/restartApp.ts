import { keyValueStore } from '../platform/keyValueStore';
import { restartRuntime } from '../platform/restart';
import { within } from '../utils/within';
import { endCall } from './callActivity';

/** Nothing that hangs may keep anybody in the wrong account. */
const CLOSE_LIMIT_MS = 3_000;

/** The phone keeps this after an error. One look, since a start waits for it. */
const BROKEN_KEY = 'ovu_broken';

/** A full disk keeps nobody from starting, and nobody in the wrong account. */
function noteBroken(isBroken: boolean): void {
  try {
    if (isBroken) keyValueStore.setItem(BROKEN_KEY, '1');
    else keyValueStore.removeItem(BROKEN_KEY);
  } catch (error) {
    console.warn('[restart] Could not note how the application ends:', error);
  }
}

/** An error ended it. */
export const isAfterError = keyValueStore.getItem(BROKEN_KEY) !== null;
if (isAfterError) noteBroken(false);

export const noteErrorEnd = (): void => noteBroken(true);

const closers: (() => Promise<void>)[] = [];

/** What has to be closed before the application is loaded anew. */
export function beforeRestart(close: () => Promise<void>): void {
  closers.push(close);
}

/** Loads the application anew. Nothing that is in memory survives. */
export async function restartApp(): Promise<void> {
  // A phone's microphone goes on without the script, and nobody could end it.
  endCall();
  await within(
    CLOSE_LIMIT_MS,
    Promise.allSettled(closers.map((close) => close())),
  );
  noteBroken(false);
  await restartRuntime();
}
