import type { WatchUncaughtErrors } from './uncaughtErrors.types';

type RejectionTracking = {
  allRejections: boolean;
  onUnhandled: (id: number, reason: unknown) => void;
};
declare const HermesInternal:
  | { enablePromiseRejectionTracker?: (options: RejectionTracking) => void }
  | undefined;

export const watchUncaughtErrors: WatchUncaughtErrors = (listener) => {
  const previous = ErrorUtils.getGlobalHandler();
  ErrorUtils.setGlobalHandler((error: unknown, isFatal) => {
    listener({ error, isFatal: isFatal ?? false, from: 'script' });
    previous(error, isFatal);
  });
  HermesInternal?.enablePromiseRejectionTracker?.({
    allRejections: true,
    onUnhandled: (_id, error) =>
      listener({ error, isFatal: false, from: 'promise' }),
  });
};
