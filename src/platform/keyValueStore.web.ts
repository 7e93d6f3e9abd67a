import type { KeyValueStore } from './keyValueStore.types';

const PREFIX = 'kv:';

export const keyValueStore: KeyValueStore = {
  isQuick: true,
  getItem: (key) => localStorage.getItem(PREFIX + key),
  setItem: (key, value) => localStorage.setItem(PREFIX + key, value),
  removeItem: (key) => localStorage.removeItem(PREFIX + key),
  keys: () =>
    Object.keys(localStorage)
      .filter((name) => name.startsWith(PREFIX))
      .map((name) => name.slice(PREFIX.length)),
};
