import { notifications } from '../platform/notifications';
import { permissions } from '../platform/permissions';
import { ensureNotificationPermission } from './permissions';
import { takeTurnToAsk } from './turnToAsk';

/** Belongs to the phone, like the permission. */
const ASKED_AT_KEY = 'ovu_notifications_asked_at';

/** Tells whether notifications are allowed afterwards. */
export async function askForNotificationsIfNeeded(): Promise<boolean> {
  if (!notifications.isAvailable) return false;
  const { granted, canAskAgain } = await permissions.readAsync('notifications');
  if (granted || !canAskAgain) return granted;
  // Asked once too often is better than never.
  if (!takeTurnToAsk(ASKED_AT_KEY, true)) return false;
  return ensureNotificationPermission();
}
