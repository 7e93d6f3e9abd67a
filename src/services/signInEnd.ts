import { keyValueStore } from '../platform/keyValueStore';
import { scopedKey, type SlotId } from './accountSlots';

/**
 * Why a sign-in of this phone has ended without its owner's wish: another phone has
 * claimed the account, this one was removed in the settings, or the account is banned.
 */
const REASONS = ['replaced', 'removed', 'banned', 'unknown'] as const;
type SignInEnd = (typeof REASONS)[number];

/** Stands until the person has read it, whenever they come back. */
const endKey = (slot?: SlotId) => scopedKey('ovu_sign_in_end', slot);

export const readSignInEnd = (): SignInEnd | null =>
  REASONS.find((why) => why === keyValueStore.getItem(endKey())) ?? null;

/** Whoever learns it first may know the reason, and others not. */
export function noteSignInEnd(why: unknown, slot?: SlotId): void {
  const known = REASONS.find((reason) => reason === why) ?? 'unknown';
  if (known !== 'unknown' || keyValueStore.getItem(endKey(slot)) === null)
    keyValueStore.setItem(endKey(slot), known);
}

export const forgetSignInEnd = (): void => keyValueStore.removeItem(endKey());
