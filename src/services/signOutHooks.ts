import { keyValueStore } from '../platform/keyValueStore';
import { scopedKey } from './accountSlots';

/**
 * Stands from the wish to sign out until nothing of the account is left, and says
 * which of its sign-ins end: all, the one in this slot, none, since that has moved to
 * another slot, or all if the server has deleted the account as it was asked to.
 */
export const SIGNING_OUT_KEY = scopedKey('ovu_signing_out');

export const isSigningOut = () =>
  keyValueStore.getItem(SIGNING_OUT_KEY) !== null;

type Clear = () => void | Promise<void>;

const clearings: Clear[] = [];

/** What belongs to a signed-in user and is held in memory goes with them. */
export function onSignOut(clear: Clear): void {
  clearings.push(clear);
}

/** One that fails doesn't save the others. */
export async function clearForSignOut(): Promise<void> {
  for (const clear of clearings)
    try {
      await clear();
    } catch (error) {
      console.warn('[auth] Could not clear after a sign-out:', error);
    }
}
