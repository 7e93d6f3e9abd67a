import type { PeriodicTask } from './periodicTask.types';

/** A page that is closed does nothing. */
export const periodicTask: PeriodicTask = {
  define: () => undefined,
  registerAsync: async () => undefined,
};
