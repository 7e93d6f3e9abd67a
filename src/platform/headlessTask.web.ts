import type { RegisterHeadlessTask } from './headlessTask.types';

/** A browser's page runs or it doesn't. */
export const registerHeadlessTask: RegisterHeadlessTask = () => undefined;
