import { deleteDatabaseOfSlot } from '../../database/client';
import { keyValueStore } from '../../platform/keyValueStore';
import { pictureCache } from '../../platform/pictureCache';
import { secureStore } from '../../platform/secureStore';
import { deleteAccountSecureItems } from '../../services/accountSecureStore';
import {
  clearAccountAlerts,
  forgetAccount,
  scopedKey,
  type SlotId,
} from '../../services/accountSlots';
import { PROFILE_KEY, SERVER_KEY } from '../../services/authStore';
import { clearFreshSignIn } from '../../services/freshSignIn';
import { forgetSignInEnd } from '../../services/signInEnd';
import { removeMediaOfSlot } from '../../media/mediaFolder';
import { removeFaces } from '../../services/faces';
import { SESSION_STORAGE_BASE_KEY } from '../../services/supabase';
import { UNSTORED_WORDS_KEY } from '../../sync/unstoredWords';
import { SHOW_TEXT_KEY } from '../notifications/privacy';

/** Nobody is signed in there afterwards, and nothing says that somebody was. */
export async function removeSignIn(slot: SlotId): Promise<void> {
  keyValueStore.removeItem(scopedKey(PROFILE_KEY, slot));
  forgetAccount(slot);
  clearAccountAlerts(slot);
  clearFreshSignIn(slot);
  forgetSignInEnd(slot);
  keyValueStore.removeItem(scopedKey(SERVER_KEY, slot));
  await secureStore.deleteItemAsync(scopedKey(SESSION_STORAGE_BASE_KEY, slot));
}

/** Removes everything that an account keeps on this phone. */
export async function wipeSlotLocalData(slot: SlotId): Promise<void> {
  const signIn = removeSignIn(slot);
  keyValueStore.removeItem(scopedKey(UNSTORED_WORDS_KEY, slot));
  keyValueStore.removeItem(scopedKey(SHOW_TEXT_KEY, slot));
  const steps = await Promise.allSettled([
    signIn,
    deleteAccountSecureItems(slot),
    deleteDatabaseOfSlot(slot),
    pictureCache.clearAsync(),
    removeFaces(slot),
    removeMediaOfSlot(slot),
  ]);
  const failed = steps.find((step) => step.status === 'rejected');
  if (failed) throw failed.reason;
}
