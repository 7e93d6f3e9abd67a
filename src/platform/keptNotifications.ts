import { keyValueStore } from './keyValueStore';
import type { NewNotification } from './notifications.types';

const KEY = 'ovu_scheduled_notifications';

type Kept = { notification: NewNotification; at: number };

const read = () => JSON.parse(keyValueStore.getItem(KEY) ?? '[]') as Kept[];

function write(all: Kept[]): void {
  if (all.length === 0) keyValueStore.removeItem(KEY);
  else keyValueStore.setItem(KEY, JSON.stringify(all));
}

const isOne =
  (identifier: string, at?: number) =>
  (kept: Kept): boolean =>
    kept.notification.identifier === identifier &&
    (at === undefined || kept.at === at);

/** Notifications that are to come at their time, as this application knows them. */
export const keptNotifications = {
  read,
  has: (identifier: string, at: number) => read().some(isOne(identifier, at)),
  /** Takes the place of the one that is kept under the same identifier. */
  put(notification: NewNotification, at: Date): void {
    keptNotifications.remove(notification.identifier);
    write([...read(), { notification, at: at.getTime() }]);
  },
  /** With `at`, only the one for that time. */
  remove(identifier: string, at?: number): void {
    const isMeant = isOne(identifier, at);
    write(read().filter((kept) => !isMeant(kept)));
  },
};
