import { NativeModule, requireOptionalNativeModule } from 'expo';

import type { SteadyClock } from './steadyClock.types';

declare class OvuCall extends NativeModule {
  elapsedRealtime(): number;
}

/** Not every build has it. */
const module = requireOptionalNativeModule<OvuCall>('OvuCall');

export const steadyClock: SteadyClock = {
  now: () => module?.elapsedRealtime() ?? Date.now(),
};
