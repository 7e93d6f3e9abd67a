import type { Orientation } from './orientation.types';

/** A browser's window has the shape that its person gives it. */
export const orientation: Orientation = {
  allowAllAsync: async () => undefined,
  keepUprightAsync: async () => undefined,
};
