import type { WatchUncaughtErrors } from './uncaughtErrors.types';

export const watchUncaughtErrors: WatchUncaughtErrors = (listener) => {
  window.addEventListener('error', ({ error, message }) =>
    listener({ error: error ?? message, isFatal: false, from: 'script' }),
  );
  window.addEventListener('unhandledrejection', ({ reason }) =>
    listener({ error: reason, isFatal: false, from: 'promise' }),
  );
};
