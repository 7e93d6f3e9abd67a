const checks: (() => boolean)[] = [];

/** Calls say here how to tell that one is under way. */
export function watchCallActivity(isBusy: () => boolean): void {
  checks.push(isBusy);
}

/** A call would end with a restart of the application. */
export const inACall = () => checks.some((isBusy) => isBusy());
