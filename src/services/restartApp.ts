import { keyValueStore } from '../platform/keyValueStore';
import { restartRuntime } from '../platform/restart';
import { within } from '../utils/within';

/** Nothing that hangs may keep anybody in the wrong account. */
const CLOSE_LIMIT_MS = 3_000;

/** Under this the phone keeps how it ended last. One look, since a start waits for it. */
const ENDED_KEY = 'ovu_restarted';
const RESTARTED = '1';
const BROKEN = 'error';

/** A full disk keeps nobody from starting, and nobody in the wrong account. */
function noteEnd(how: string | null): void {
  try {
    if (how === null) keyValueStore.removeItem(ENDED_KEY);
    else keyValueStore.setItem(ENDED_KEY, how);
  } catch (error) {
    console.warn('[restart] Could not note how the application ends:', error);
  }
}

const ended = keyValueStore.getItem(ENDED_KEY);
if (ended !== null) noteEnd(null);

/** Android then hands over once more the link that had started the application. */
export const isRestarted = ended === RESTARTED;
/** An error ended it. */
export const isAfterError = ended === BROKEN;

export const noteErrorEnd = (): void => noteEnd(BROKEN);

const closers: (() => Promise<void>)[] = [];

/** What has to be closed before the application is loaded anew. */
export function beforeRestart(close: () => Promise<void>): void {
  closers.push(close);
}

/** Loads the application anew. Nothing that is in memory survives. */
export async function restartApp(): Promise<void> {
  await within(
    CLOSE_LIMIT_MS,
    Promise.allSettled(closers.map((close) => close())),
  );
  noteEnd(RESTARTED);
  await restartRuntime();
}
