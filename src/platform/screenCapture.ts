import { requireNativeModule } from 'expo';

import type { ScreenCapture } from './screenCapture.types';

type ScreenModule = { setSecure(isSecure: boolean): Promise<void> };
const setSecure = (isSecure: boolean) =>
  requireNativeModule<ScreenModule>('OvuScreen').setSecure(isSecure);

export const screenCapture: ScreenCapture = {
  canPrevent: true,
  preventAsync: () => setSecure(true),
  allowAsync: () => setSecure(false),
};
