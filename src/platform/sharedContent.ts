import { NativeModule, requireOptionalNativeModule } from 'expo';

import type { SharedContent, SharedContentSource } from './sharedContent.types';

declare class OvuShare extends NativeModule<{ onShare(): void }> {
  takeShare(): Promise<SharedContent | null>;
}

/** Not every build has it. */
const module = requireOptionalNativeModule<OvuShare>('OvuShare');

export const sharedContent: SharedContentSource = {
  takeAsync: async () => (await module?.takeShare()) ?? null,
  onShare(listener) {
    const subscription = module?.addListener('onShare', listener);
    return () => subscription?.remove();
  },
};
