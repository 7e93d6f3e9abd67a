import { keyValueStore } from '../platform/keyValueStore';
import { notifications } from '../platform/notifications';
import { permissions } from '../platform/permissions';
import { ensureNotificationPermission } from './permissions';

/** Belongs to the phone, like the permission. */
const ASKED_AT_KEY = 'ovu_notifications_asked_at';
const SPACING_MS = 3 * 24 * 60 * 60 * 1_000;

/** Whoever says no isn't asked again for days. */
function takeTurn(): boolean {
  try {
    const askedAt = Number(keyValueStore.getItem(ASKED_AT_KEY));
    // Either way: the phone's clock may have been set meanwhile.
    if (Math.abs(Date.now() - askedAt) < SPACING_MS) return false;
    keyValueStore.setItem(ASKED_AT_KEY, String(Date.now()));
  } catch {
    // Asked once too often is better than never.
  }
  return true;
}

/** Tells whether notifications are allowed afterwards. */
export async function askForNotificationsIfNeeded(): Promise<boolean> {
  if (!notifications.isAvailable) return false;
  const { granted, canAskAgain } = await permissions.readAsync('notifications');
  if (granted || !canAskAgain || !takeTurn()) return granted;
  return ensureNotificationPermission();
}
