import type { ScreenCapture } from './screenCapture.types';

export const screenCapture: ScreenCapture = {
  canPrevent: false,
  setPrevented: () => undefined,
};
