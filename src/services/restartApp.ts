import { keyValueStore } from '../platform/keyValueStore';
import { restartRuntime } from '../platform/restart';
import { within } from '../utils/within';

/** Nothing that hangs may keep anybody in the wrong account. */
const CLOSE_LIMIT_MS = 3_000;

const RESTARTED_KEY = 'ovu_restarted';

/** Android then hands over once more the link that had started the application. */
export const isRestarted = keyValueStore.getItem(RESTARTED_KEY) !== null;
if (isRestarted) keyValueStore.removeItem(RESTARTED_KEY);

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
  keyValueStore.setItem(RESTARTED_KEY, '1');
  await restartRuntime();
}
