import { NativeModule, requireOptionalNativeModule } from 'expo';

import type { Nfc } from './nfc.types';

declare class OvuNfc extends NativeModule<{
  onNfcProfile(event: { payload?: string }): void;
}> {
  isSupported(): boolean;
  isEnabled(): boolean;
  openSettings(): boolean;
  setSharePayload(link: string | null): boolean;
  setShareCard(link: string | null): boolean;
  startListening(): boolean;
}

/** Not every build has it. */
const module = requireOptionalNativeModule<OvuNfc>('OvuNfc');

export const nfc: Nfc = {
  isSupported: () => module?.isSupported() ?? false,
  isOn: () => module?.isEnabled() ?? false,
  openSettings: () => void module?.openSettings(),
  offer({ short, full }) {
    module?.setSharePayload(short);
    module?.setShareCard(full);
  },
  withdraw() {
    module?.setShareCard(null);
    module?.setSharePayload(null);
  },
  startListening: () => void module?.startListening(),
  onLink(listener) {
    const subscription = module?.addListener('onNfcProfile', ({ payload }) => {
      if (payload) listener(payload);
    });
    return () => subscription?.remove();
  },
};
