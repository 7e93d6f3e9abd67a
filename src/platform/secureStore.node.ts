import { leaveMemory } from './phone.node';
import type { SecureStore } from './secureStore.types';
import { storageFile } from './storageFile.node';

const file = storageFile('secure.json');

export const secureStore: SecureStore = {
  async getItemAsync(key) {
    await leaveMemory();
    return file.get(key);
  },
  async setItemAsync(key, value) {
    await leaveMemory();
    file.set(key, value);
  },
  async deleteItemAsync(key) {
    await leaveMemory();
    file.remove(key);
  },
  getItem: (key) => file.get(key),
  setItem: (key, value) => file.set(key, value),
};
