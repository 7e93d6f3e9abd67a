type Calls = { isBusy: () => boolean; hangUp: () => void };

let calls: Calls | null = null;

/** Calls say here how to tell that one is under way, and how to end it. */
export function watchCallActivity(watched: Calls): void {
  calls = watched;
}

/** A call would end with a restart of the application. */
export const inACall = () => calls?.isBusy() ?? false;

export const endCall = () => calls?.hangUp();
