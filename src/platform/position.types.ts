export type Position = {
  latitude: number;
  longitude: number;
  /** In metres, where the device can tell. */
  accuracy: number | null;
};

/** Where the device is. Asks for no permission. */
export interface PositionFinder {
  /** Fails where it can't be found out. */
  currentAsync(): Promise<Position>;
  /** Tells of each new place. Returns what ends it. */
  watch(listener: (position: Position) => void): () => void;
  /** What people call the place, the nearest first; nothing where nobody knows. */
  namesAsync(position: Position): Promise<string[]>;
}
