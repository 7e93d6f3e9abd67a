import { secureStore } from '../platform/secureStore';
import type { AccountSecureKey } from './accountKeys';
import { ACTIVE_SLOT, scopedKey, type SlotId } from './accountSlots';

export const LOCKED_CHATS_KEY =
  'ovu_wendral_locked_chats' satisfies AccountSecureKey;

const isText = (value: unknown) => typeof value === 'string';

/** A value that makes no sense locks nothing. */
function parse(text: string | null): ReadonlySet<string> {
  try {
    const ids: unknown = JSON.parse(text ?? '[]');
    return new Set(Array.isArray(ids) ? ids.filter(isText) : []);
  } catch {
    return new Set();
  }
}

/** As the account in this slot has locked them. Fails where nobody can tell. */
export const readLockedChats = async (slot: SlotId = ACTIVE_SLOT) =>
  parse(await secureStore.getItemAsync(scopedKey(LOCKED_CHATS_KEY, slot)));

/**
 * Nobody who looks at the phone may learn who writes in a locked chat. So it is
 * with every chat while nobody can tell which are locked.
 */
export const isChatHidden = (
  conversationId: string,
  slot: SlotId = ACTIVE_SLOT,
): Promise<boolean> =>
  readLockedChats(slot).then(
    (locked) => locked.has(conversationId),
    () => true,
  );
