import { keyValueStore } from '../../platform/keyValueStore';
import { scopedKey } from '../../services/accountSlots';

/**
 * Stands from a sign-in until this phone has claimed the account, also when the
 * application is closed in between.
 */
const FRESH_KEY = scopedKey('ovu_fresh_sign_in');

/** Before the server is asked, so that nothing of the new session comes first. */
export const markFreshSignIn = (): void =>
  keyValueStore.setItem(FRESH_KEY, '1');

/** The account is claimed, or the code or password was wrong. */
export const clearFreshSignIn = (): void => keyValueStore.removeItem(FRESH_KEY);

export const isFreshSignIn = (): boolean =>
  keyValueStore.getItem(FRESH_KEY) !== null;
