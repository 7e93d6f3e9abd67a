import { NativeModule, requireOptionalNativeModule } from 'expo';

import type { ScreenCapture } from './screenCapture.types';

declare class OvuScreen extends NativeModule {
  setSecure(isSecure: boolean): void;
}

/** Not every build has it. */
const module = requireOptionalNativeModule<OvuScreen>('OvuScreen');

export const screenCapture: ScreenCapture = {
  canPrevent: module !== null,
  setPrevented: (isPrevented) => module?.setSecure(isPrevented),
};
