import { secureStore } from '../platform/secureStore';
import { scopedKey, type SlotId } from './accountSlots';

/** Every secret that an account keeps, except its session. */
export const PER_ACCOUNT_SECURE_KEYS = [
  'ovu_identity_signing_priv',
  'ovu_identity_kx_priv',
  'ovu_identity_signing_pub',
  'ovu_identity_kx_pub',
  'ovu_local_key_vault_v1',
  'ovu_wendral_device_id',
  'ovu_backup_recovery',
  'ovu_backup_code_unseen',
  'ovu_backup_code_reminded_at',
  'ovu_backup_auto_pass',
  'ovu_wendral_encrypt_new_chats',
  'ovu_status_privacy',
  'ovu_wendral_locked_chats',
  'ovu_wendral_chat_wallpapers',
  'ovu_phone_link_dismissed_at',
] as const;

export type AccountSecureKey = (typeof PER_ACCOUNT_SECURE_KEYS)[number];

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
