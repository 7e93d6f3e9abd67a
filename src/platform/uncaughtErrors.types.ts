export type UncaughtError = {
  error: unknown;
  /** The application can't go on after it. */
  isFatal: boolean;
  from: 'script' | 'promise';
};

/** Hears what nobody caught. The system's own handling still follows. */
export type WatchUncaughtErrors = (
  listener: (uncaught: UncaughtError) => void,
) => void;
