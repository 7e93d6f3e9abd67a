import { deleteDatabaseOfSlot } from '../../database/client';
import { removeMediaOfSlot } from '../../media/mediaFolder';
import { keyValueStore } from '../../platform/keyValueStore';
import { pictureCache } from '../../platform/pictureCache';
import { secureStore } from '../../platform/secureStore';
import {
  type AccountPlainKey,
  PER_ACCOUNT_PLAIN_KEYS,
} from '../../services/accountKeys';
import { deleteAccountSecureItems } from '../../services/accountSecureStore';
import {
  clearAccountAlerts,
  forgetAccount,
  scopedKey,
  type SlotId,
} from '../../services/accountSlots';
import { removeBackupsOfSlot } from '../../services/backupFolder';
import { removeFaces } from '../../services/faces';
import { SESSION_STORAGE_BASE_KEY } from '../../services/supabase';
import { APPEARANCE_KEY, forgetAppearance } from '../../theme/appearanceStore';

function removePlainKeys(slot: SlotId, goesWith: 'signIn' | 'account'): void {
  const keys = Object.keys(PER_ACCOUNT_PLAIN_KEYS) as AccountPlainKey[];
  for (const key of keys)
    if (PER_ACCOUNT_PLAIN_KEYS[key] === goesWith)
      keyValueStore.removeItem(scopedKey(key, slot));
}

/** Nobody is signed in there afterwards, and nothing says that somebody was. */
export async function removeSignIn(slot: SlotId): Promise<void> {
  removePlainKeys(slot, 'signIn');
  forgetAccount(slot);
  clearAccountAlerts(slot);
  await secureStore.deleteItemAsync(scopedKey(SESSION_STORAGE_BASE_KEY, slot));
}

/**
 * Removes everything that an account keeps on this phone, but for the mark of the
 * sign-out that asks for it.
 */
export async function wipeSlotLocalData(slot: SlotId): Promise<void> {
  const signIn = removeSignIn(slot);
  removePlainKeys(slot, 'account');
  const steps = await Promise.allSettled([
    signIn,
    deleteAccountSecureItems(slot),
    forgetAppearance(scopedKey(APPEARANCE_KEY, slot)),
    deleteDatabaseOfSlot(slot),
    pictureCache.clearAsync(),
    removeFaces(slot),
    removeBackupsOfSlot(slot),
    removeMediaOfSlot(slot),
  ]);
  const failed = steps.find((step) => step.status === 'rejected');
  if (failed) throw failed.reason;
}
