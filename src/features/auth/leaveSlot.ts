import { keyValueStore } from '../../platform/keyValueStore';
import {
  ACTIVE_SLOT,
  noteAddingAccountFrom,
  type SlotId,
} from '../../services/accountSlots';
import {
  cancelAddingAccount,
  hasOtherAccounts,
} from '../../services/accountSwitch';
import { disableAppLock } from '../../services/appLockService';
import { useAuthStore } from '../../services/authStore';
import { markFreshSignIn } from '../../services/freshSignIn';
import { leftBehindBy } from '../../services/leftBehind';
import { SIGNING_OUT_KEY } from '../../services/signOutHooks';
import { copySessionTo, isSignInGone, supabase } from '../../services/supabase';
import { removeSignIn, wipeSlotLocalData } from './wipeSlot';

/**
 * For somebody who signed in here and has their chats in another slot. A second
 * copy would stay open to others when they sign out of the first. The new sign-in
 * goes along: the one there may have ended.
 */
export async function returnToSlot(slot: SlotId): Promise<void> {
  noteAddingAccountFrom(slot);
  markFreshSignIn(slot);
  await copySessionTo(slot);
  keyValueStore.setItem(SIGNING_OUT_KEY, 'moved');
  // Or this slot would be made theirs.
  useAuthStore.getState().setSession(null);
  await finishLogout();
}

/** At a start: the application may have been closed in the middle. */
export async function finishLogout(): Promise<void> {
  const mark = keyValueStore.getItem(SIGNING_OUT_KEY);
  if (mark === null) return;
  // Whoever was about to delete the account keeps it where that didn't happen.
  if (mark === 'deleting' && !(await isSignInGone()))
    return keyValueStore.removeItem(SIGNING_OUT_KEY);
  const scope = mark === 'local' ? 'local' : 'global';
  // Where the server isn't reached, the phone forgets the session by itself.
  if (mark !== 'moved')
    await supabase.auth.signOut({ scope }).catch(() => undefined);
  await leaveSlot();
}

/** The lock goes with the last account; another one stays locked. */
export async function unlockIfNobodyIsLeft(): Promise<void> {
  if (!(await hasOtherAccounts()))
    await disableAppLock().catch(() => undefined);
}

/** The person is signed out, whatever becomes of the rest. */
export async function leaveSlot(): Promise<void> {
  try {
    // What somebody else has left here waits for them.
    const clear = leftBehindBy() === null ? wipeSlotLocalData : removeSignIn;
    await clear(ACTIVE_SLOT);
  } catch (error) {
    console.warn(
      '[auth] Could not remove the signed-out account’s local data:',
      error,
    );
  }
  await unlockIfNobodyIsLeft();
  keyValueStore.removeItem(SIGNING_OUT_KEY);
  // To where they came from, or to the first of the other accounts.
  await cancelAddingAccount().catch(() => undefined);
}
