import type { KeyValueStore } from './keyValueStore.types';
import { storageFile } from './storageFile.node';

const file = storageFile('settings.json');

export const keyValueStore: KeyValueStore = {
  isQuick: false,
  getItem: (key) => file.get(key),
  setItem: (key, value) => file.set(key, value),
  removeItem: (key) => file.remove(key),
  keys: () => file.keys(),
};
