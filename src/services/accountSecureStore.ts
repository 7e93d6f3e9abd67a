import { secureStore } from '../platform/secureStore';
import { type AccountSecureKey, PER_ACCOUNT_SECURE_KEYS } from './accountKeys';
import { scopedKey, type SlotId } from './accountSlots';

/** The secure store as the active account sees it. */
export const getItemAsync = (key: AccountSecureKey) =>
  secureStore.getItemAsync(scopedKey(key));

export const setItemAsync = (key: AccountSecureKey, value: string) =>
  secureStore.setItemAsync(scopedKey(key), value);

export const deleteItemAsync = (key: AccountSecureKey) =>
  secureStore.deleteItemAsync(scopedKey(key));

/**
 * The first chats wait for the key that opens all others: the key store brings it
 * while the database opens.
 */
export function openVaultAhead(): void {
  getItemAsync('ovu_local_key_vault_v1').catch(() => undefined); // Asked for again.
}

/** One item that can't be deleted doesn't save the others. */
export async function deleteAccountSecureItems(slot: SlotId): Promise<void> {
  await Promise.allSettled(
    PER_ACCOUNT_SECURE_KEYS.map((key) =>
      secureStore.deleteItemAsync(scopedKey(key, slot)),
    ),
  );
}
