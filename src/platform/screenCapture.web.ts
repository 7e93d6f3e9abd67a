import type { ScreenCapture } from './screenCapture.types';

export const screenCapture: ScreenCapture = {
  canPrevent: false,
  preventAsync: async () => undefined,
  allowAsync: async () => undefined,
};
