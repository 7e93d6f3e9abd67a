/**
 * Small secrets, kept by the phone's key store. Readable after the first unlock
 * and on this device only.
 */
export interface SecureStore {
  getItemAsync(key: string): Promise<string | null>;
  setItemAsync(key: string, value: string): Promise<void>;
  deleteItemAsync(key: string): Promise<void>;
  /** For the few values that decide what the application loads. They are no secrets. */
  getItem(key: string): string | null;
  setItem(key: string, value: string): void;
}
