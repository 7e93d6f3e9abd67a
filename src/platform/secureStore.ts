import * as SecureStore from 'expo-secure-store';

import type { SecureStore as SecureStoreInterface } from './secureStore.types';

// Work in the background must reach its keys while the phone lies locked.
const options: SecureStore.SecureStoreOptions = {
  keychainAccessible: SecureStore.AFTER_FIRST_UNLOCK_THIS_DEVICE_ONLY,
};

/**
 * The key store opens one value after another and takes its time for each, and
 * every request needs the sign-in. So each value is opened once: nobody but this
 * application writes there.
 */
const opened = new Map<string, string | null | Promise<string | null>>();

function keep(
  key: string,
  value: Promise<string | null>,
): Promise<string | null> {
  opened.set(key, value);
  value.catch(() => {
    if (opened.get(key) === value) opened.delete(key);
  });
  return value;
}

const open = (key: string) => SecureStore.getItemAsync(key, options);

/** What couldn't be written leaves the store as it was, or nobody knows how. */
function keepWritten(
  key: string,
  value: string | null,
  writing: Promise<void>,
): Promise<void> {
  void keep(
    key,
    writing.then(
      () => value,
      () => open(key),
    ),
  );
  return writing;
}

export const secureStore: SecureStoreInterface = {
  getItemAsync: async (key) => opened.get(key) ?? keep(key, open(key)),
  setItemAsync: (key, value) =>
    keepWritten(key, value, SecureStore.setItemAsync(key, value, options)),
  deleteItemAsync: (key) =>
    keepWritten(key, null, SecureStore.deleteItemAsync(key, options)),
  getItem(key) {
    const known = opened.get(key);
    if (known !== undefined && !(known instanceof Promise)) return known;
    const value = SecureStore.getItem(key);
    opened.set(key, value);
    return value;
  },
  setItem(key, value) {
    SecureStore.setItem(key, value);
    opened.set(key, value);
  },
};
