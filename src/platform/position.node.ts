import type { Position, PositionFinder } from './position.types';

type Place = { position: Position; names?: string[] } | null;

let place: Place = null;
const listeners = new Set<(position: Position) => void>();

/** For tests: carries the phone to another place, or to where none can be found. */
export function carryTo(there: Place): void {
  place = there;
  if (there) listeners.forEach((listener) => listener(there.position));
}

export const position: PositionFinder = {
  async currentAsync() {
    if (!place) throw new Error('No position');
    return place.position;
  },
  watch(listener) {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
  namesAsync: async () => place?.names ?? [],
};
