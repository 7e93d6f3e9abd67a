import { keyValueStore } from '../../platform/keyValueStore';
import {
  ACTIVE_SLOT,
  scopedKey,
  type SlotId,
} from '../../services/accountSlots';

const SHOW_TEXT_KEY = 'ovu_notif_show_text';

/** Whether the account's notifications may say what a message says. */
export function getShowMessageText(slot: SlotId = ACTIVE_SLOT): boolean {
  try {
    return keyValueStore.getItem(scopedKey(SHOW_TEXT_KEY, slot)) !== '0';
  } catch {
    return true;
  }
}

export function setShowMessageText(shows: boolean): void {
  try {
    keyValueStore.setItem(scopedKey(SHOW_TEXT_KEY), shows ? '1' : '0');
  } catch {
    // The account's settings bring it again.
  }
}
