import type { SatelliteLink } from './satelliteLink.types';

export const satelliteLink: SatelliteLink = {
  onChange: () => () => undefined,
};
