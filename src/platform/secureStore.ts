import * as SecureStore from 'expo-secure-store';

import type { SecureStore as SecureStoreInterface } from './secureStore.types';

// Work in the background must reach its keys while the phone lies locked.
const options: SecureStore.SecureStoreOptions = {
  keychainAccessible: SecureStore.AFTER_FIRST_UNLOCK_THIS_DEVICE_ONLY,
};

/**
 * The script stands still while the key store opens a value, so each is opened
 * once. Nobody but this application writes there.
 */
const opened = new Map<string, string | null>();

export const secureStore: SecureStoreInterface = {
  getItemAsync: (key) => SecureStore.getItemAsync(key, options),
  setItemAsync: (key, value) =>
    SecureStore.setItemAsync(key, value, options).finally(() =>
      opened.delete(key),
    ),
  deleteItemAsync: (key) =>
    SecureStore.deleteItemAsync(key, options).finally(() => opened.delete(key)),
  getItem(key) {
    const known = opened.get(key);
    if (known !== undefined) return known;
    const value = SecureStore.getItem(key);
    opened.set(key, value);
    return value;
  },
  setItem(key, value) {
    SecureStore.setItem(key, value);
    opened.set(key, value);
  },
};
