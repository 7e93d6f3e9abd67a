import type { Answers } from './answers';

const at = (latitude: number) => ({
  coords: { latitude, longitude: 35.5, accuracy: 12 },
  timestamp: 0,
});

type Tell = (module: string, event: string, value: object) => void;

/** A phone in Beirut that is carried north as soon as it is watched. */
export const position = (tell: Tell): Answers => ({
  functions: {
    getCurrentPosition: () => at(33.9),
    watchPositionImpl: (watchId: number) =>
      void setTimeout(() =>
        tell('ExpoLocation', 'Expo.locationChanged', {
          watchId,
          location: at(33.91),
        }),
      ),
    reverseGeocode: () => [
      { name: 'Corniche', district: null, city: 'Beirut', country: 'Lebanon' },
    ],
  },
});
