import { restartRuntime } from '../platform/restart';

const closers: (() => Promise<void>)[] = [];

/** What has to be closed before the application is loaded anew. */
export function beforeRestart(close: () => Promise<void>): void {
  closers.push(close);
}

/** Loads the application anew. Nothing that is in memory survives. */
export async function restartApp(): Promise<void> {
  // A file that can't be closed must not keep anybody in the wrong account.
  await Promise.allSettled(closers.map((close) => close()));
  await restartRuntime();
}
