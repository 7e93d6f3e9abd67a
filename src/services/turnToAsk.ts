import { keyValueStore } from '../platform/keyValueStore';

const SPACING_MS = 3 * 24 * 60 * 60 * 1_000;

/**
 * Whoever says no isn't asked again for days. `ifUnknown`: whether to ask when the
 * phone can't remember that it did.
 */
export function takeTurnToAsk(key: string, ifUnknown: boolean): boolean {
  try {
    const askedAt = Number(keyValueStore.getItem(key));
    // Either way: the phone's clock may have been set meanwhile.
    if (Math.abs(Date.now() - askedAt) < SPACING_MS) return false;
    keyValueStore.setItem(key, String(Date.now()));
    return true;
  } catch {
    return ifUnknown;
  }
}
