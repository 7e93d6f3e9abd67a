import type { Native } from '../runtime';

/**
 * What a module of Expo does on a phone. A function stands here once for its two
 * names in Kotlin, which end in Sync and Async, unless they differ.
 */
export type Answers = {
  constants?: object;
  functions?: Record<string, Native>;
  classes?: Record<string, ClassAnswers>;
};

/** Each gets the object first. */
export type ClassAnswers = {
  construct?: Native;
  functions?: Record<string, Native>;
  /** Where one is set, its value follows. */
  properties?: Record<string, Native>;
};
