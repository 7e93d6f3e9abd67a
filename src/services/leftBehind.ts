import { keyValueStore } from '../platform/keyValueStore';
import { scopedKey, type SlotId } from './accountSlots';

const ownerKey = (slot?: SlotId) => scopedKey('ovu_left_behind_by', slot);

/**
 * Who was signed out of a slot without having asked for it. Until somebody else
 * moves in, their chats and unsent words wait there for them.
 */
export const leftBehindBy = (slot?: SlotId): string | null =>
  keyValueStore.getItem(ownerKey(slot));

export const noteLeftBehind = (userId: string): void =>
  keyValueStore.setItem(ownerKey(), userId);

/** A phone waits for each write. */
export function noteMovedIn(): void {
  if (leftBehindBy() !== null) keyValueStore.removeItem(ownerKey());
}
