import type { ScreenCapture } from './screenCapture.types';

/** A browser can't keep anybody from it. */
export const screenCapture: ScreenCapture = {
  preventAsync: async () => undefined,
  allowAsync: async () => undefined,
};
