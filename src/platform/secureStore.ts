import * as SecureStore from 'expo-secure-store';

import { keyValueStore } from './keyValueStore';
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

/**
 * The script stands still while the key store opens what is read at once, as each
 * start does. That is no secret, so it stands here in the clear as well.
 */
const COPIES_KEY = 'ovu_opened_values';
let copies: Record<string, string> | undefined;

function parse(text: string): Record<string, string> {
  try {
    return JSON.parse(text) as Record<string, string>;
  } catch {
    return {};
  }
}

/** Fails where nobody knows what is copied: then nothing may change beneath. */
function readCopies(): Record<string, string> {
  copies ??= parse(keyValueStore.getItem(COPIES_KEY) ?? '{}');
  return copies;
}

function writeCopies(next: Record<string, string>): void {
  keyValueStore.setItem(COPIES_KEY, JSON.stringify(next));
  copies = next;
}

function copyOf(key: string): string | undefined {
  try {
    return readCopies()[key];
  } catch {
    return undefined;
  }
}

/** Where it can't be written, the next start asks the key store. */
function copy(key: string, value: string): void {
  if (copyOf(key) === value) return;
  try {
    writeCopies({ ...readCopies(), [key]: value });
  } catch (error) {
    console.warn('[secureStore] Could not copy a value:', error);
  }
}

/** Before each change: one that is cut short must leave no former value. */
function dropCopy(key: string): void {
  const { [key]: former, ...others } = readCopies();
  if (former !== undefined) writeCopies(others);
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
  async setItemAsync(key, value) {
    dropCopy(key);
    const writing = SecureStore.setItemAsync(key, value, options);
    await keepWritten(key, value, writing);
  },
  async deleteItemAsync(key) {
    dropCopy(key);
    const writing = SecureStore.deleteItemAsync(key, options);
    await keepWritten(key, null, writing);
  },
  getItem(key) {
    const known = opened.get(key);
    if (known !== undefined && !(known instanceof Promise)) return known;
    const value = copyOf(key) ?? SecureStore.getItem(key);
    opened.set(key, value);
    if (value !== null) copy(key, value);
    return value;
  },
  setItem(key, value) {
    dropCopy(key);
    SecureStore.setItem(key, value);
    opened.set(key, value);
    copy(key, value);
  },
};
