/** Small settings and caches that may be lost without harm. Synchronous. */
export interface KeyValueStore {
  /** Whether nobody notices a write. A phone waits for its disk. */
  readonly isQuick: boolean;
  getItem(key: string): string | null;
  setItem(key: string, value: string): void;
  removeItem(key: string): void;
  keys(): string[];
}
