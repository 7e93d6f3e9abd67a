import { keyValueStore } from '../../platform/keyValueStore';
import {
  ACTIVE_SLOT,
  otherAccounts,
  scopedKey,
  type SlotAccount,
} from '../../services/accountSlots';
import { switchToSlot } from '../../services/accountSwitch';
import { supabase } from '../../services/supabase';
import { AuthError } from './signInRules';
import { wipeSlotLocalData } from './wipeSlot';

/** Stands from the wish to sign out until nothing of the account is left. */
const MARK = scopedKey('ovu_signing_out');

export async function logout(): Promise<void> {
  const others = otherAccounts();
  keyValueStore.setItem(MARK, 'yes');
  try {
    const { error } = await supabase.auth.signOut();
    if (error) throw new AuthError(error.message, { cause: error });
  } catch (error) {
    keyValueStore.removeItem(MARK);
    throw error;
  }
  await leaveSlot(others);
}

/** At a start: the application may have been closed in the middle. */
export async function finishLogout(): Promise<void> {
  if (keyValueStore.getItem(MARK) === null) return;
  // Where the server isn't reached, the phone forgets the session by itself.
  await supabase.auth.signOut().catch(() => undefined);
  await leaveSlot(otherAccounts());
}

/** The person is signed out, whatever becomes of the rest. */
export async function leaveSlot([next]: SlotAccount[]): Promise<void> {
  try {
    await wipeSlotLocalData(ACTIVE_SLOT);
  } catch (error) {
    console.warn(
      '[auth] Could not remove the signed-out account’s local data:',
      error,
    );
  }
  keyValueStore.removeItem(MARK);
  if (next) await switchToSlot(next.slot).catch(() => undefined);
}
