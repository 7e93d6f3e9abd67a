import { NativeModule, requireOptionalNativeModule } from 'expo';

import type { SatelliteLink } from './satelliteLink.types';

declare class OvuNetwork extends NativeModule<{
  onSatelliteChange(event: { satellite: boolean }): void;
}> {
  isSatellite(): boolean;
}

/** Not every build has it. */
const network = requireOptionalNativeModule<OvuNetwork>('OvuNetwork');

export const satelliteLink: SatelliteLink = {
  onChange(listener) {
    if (!network) return () => undefined;
    const subscription = network.addListener(
      'onSatelliteChange',
      ({ satellite }) => listener(satellite),
    );
    listener(network.isSatellite());
    return () => subscription.remove();
  },
};
