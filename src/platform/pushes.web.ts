import type { Pushes } from './pushes.types';

/** A page gets none yet. */
export const pushes: Pushes = {
  defineTask: () => undefined,
  registerTaskAsync: async () => undefined,
  tokenAsync: async () => null,
  onTokenChange: () => () => undefined,
};
