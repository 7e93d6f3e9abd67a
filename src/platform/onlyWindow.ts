import type { BecomeOnlyWindow } from './onlyWindow.types';

/** A phone runs the application once. */
export const becomeOnlyWindow: BecomeOnlyWindow = async () => undefined;
