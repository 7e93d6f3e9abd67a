import type { Position, PositionFinder } from './position.types';

const read = ({ coords }: GeolocationPosition): Position => ({
  latitude: coords.latitude,
  longitude: coords.longitude,
  accuracy: coords.accuracy,
});

export const position: PositionFinder = {
  currentAsync: () =>
    new Promise((resolve, reject) =>
      navigator.geolocation.getCurrentPosition(
        (found) => resolve(read(found)),
        ({ message }) => reject(new Error(message)),
        { maximumAge: 15_000 },
      ),
    ),
  watch(listener) {
    const watch = navigator.geolocation.watchPosition(
      (found) => listener(read(found)),
      ({ message }) =>
        console.warn('[Position] Could not follow the device:', message),
    );
    return () => navigator.geolocation.clearWatch(watch);
  },
  // Browsers know none.
  namesAsync: async () => [],
};
