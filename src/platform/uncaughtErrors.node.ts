import type {
  UncaughtError,
  WatchUncaughtErrors,
} from './uncaughtErrors.types';

const listeners = new Set<(uncaught: UncaughtError) => void>();

/** For tests: what nobody in the application has caught. */
export const leaveUncaught = (uncaught: UncaughtError): void =>
  listeners.forEach((listener) => listener(uncaught));

export const watchUncaughtErrors: WatchUncaughtErrors = (listener) => {
  listeners.add(listener);
};
