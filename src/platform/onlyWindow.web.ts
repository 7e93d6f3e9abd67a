import type { BecomeOnlyWindow } from './onlyWindow.types';

const LOCK = 'wendral-window';
/** A page that is being loaded anew still holds the lock for a moment. */
const PATIENCE_MS = 500;

export const becomeOnlyWindow: BecomeOnlyWindow = (onWaiting) =>
  new Promise((resolve, reject) => {
    const timer = setTimeout(onWaiting, PATIENCE_MS);
    navigator.locks
      .request(LOCK, () => {
        clearTimeout(timer);
        resolve();
        // Held until the window closes.
        return new Promise<never>(() => undefined);
      })
      .catch(reject);
  });
