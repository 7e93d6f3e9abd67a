import { keyValueStore } from '../platform/keyValueStore';
import { scopedKey, type SlotId } from './accountSlots';

/**
 * Stands from a sign-in until this phone has claimed the account, also when the
 * application is closed in between.
 */
const freshKey = (slot?: SlotId) => scopedKey('ovu_fresh_sign_in', slot);

export const isFreshSignIn = (): boolean =>
  keyValueStore.getItem(freshKey()) !== null;

export const markFreshSignIn = (slot?: SlotId): void =>
  keyValueStore.setItem(freshKey(slot), '1');

export const clearFreshSignIn = (): void =>
  keyValueStore.removeItem(freshKey());

let underWay: Promise<unknown> = Promise.resolve();

/**
 * For every sign-in by a code or a password. Marked before the server is asked, so
 * that nothing of the new session comes first; one that fails leaves no mark.
 */
export function asFreshSignIn<Result extends { error: unknown }>(
  signIn: () => Promise<Result>,
): Promise<Result> {
  const wasFresh = isFreshSignIn();
  markFreshSignIn();
  const answered = signIn().then((result) => {
    if (result.error && !wasFresh) clearFreshSignIn();
    return result;
  });
  underWay = answered.catch(() => undefined);
  return answered;
}

/**
 * Whether the account is to be claimed now. Whoever is signed in may be signing in
 * anew: claimed with the session of before, the account would lose the new one.
 */
export async function isClaimDue(): Promise<boolean> {
  await underWay;
  return isFreshSignIn();
}
