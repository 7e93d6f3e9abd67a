import type { SecureStore } from './secureStore.types';

// A browser has no key store. Its storage is as safe as the person's profile
// in the browser; the prefix keeps secrets apart from settings.
const named = (key: string) => `secure:${key}`;

export const secureStore: SecureStore = {
  getItemAsync: async (key) => localStorage.getItem(named(key)),
  setItemAsync: async (key, value) => localStorage.setItem(named(key), value),
  deleteItemAsync: async (key) => localStorage.removeItem(named(key)),
  getItem: (key) => localStorage.getItem(named(key)),
  setItem: (key, value) => localStorage.setItem(named(key), value),
};
