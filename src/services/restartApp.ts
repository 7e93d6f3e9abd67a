import { restartRuntime } from '../platform/restart';
import { within } from '../utils/within';

/** Nothing that hangs may keep anybody in the wrong account. */
const CLOSE_LIMIT_MS = 3_000;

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
  await restartRuntime();
}
