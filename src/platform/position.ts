import type { LocationObject } from 'expo-location';

import type { Position, PositionFinder } from './position.types';

// Loaded when a place is first wanted.
const load = () => import('expo-location');

const read = ({ coords }: LocationObject): Position => ({
  latitude: coords.latitude,
  longitude: coords.longitude,
  accuracy: coords.accuracy,
});

export const position: PositionFinder = {
  async currentAsync() {
    const { Accuracy, getCurrentPositionAsync } = await load();
    return read(await getCurrentPositionAsync({ accuracy: Accuracy.Balanced }));
  },
  watch(listener) {
    let isOver = false;
    const watching = load().then(({ Accuracy, watchPositionAsync }) =>
      watchPositionAsync(
        {
          accuracy: Accuracy.Balanced,
          timeInterval: 15_000,
          distanceInterval: 20,
        },
        (found) => {
          if (!isOver) listener(read(found));
        },
      ),
    );
    watching.catch((error: unknown) =>
      console.warn('[Position] Could not follow the phone:', error),
    );
    return () => {
      isOver = true;
      watching.then(
        (subscription) => subscription.remove(),
        () => undefined,
      );
    };
  },
  async namesAsync({ latitude, longitude }) {
    const { reverseGeocodeAsync } = await load();
    const [found] = await reverseGeocodeAsync({ latitude, longitude });
    if (!found) return [];
    const { name, district, city, region, country } = found;
    return [name, district, city, region, country].filter(
      (each): each is string => Boolean(each),
    );
  },
};
