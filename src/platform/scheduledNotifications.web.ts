import { keptNotifications } from './keptNotifications';
import type {
  NewNotification,
  ScheduledNotification,
} from './notifications.types';

const LOCK = 'scheduled-notifications';
/**
 * A timer stands still while the computer sleeps, and one of more than 24 days ends
 * at once.
 */
const LONGEST_WAIT_MS = 60_000;

/** What browsers can't keep for a page: notifications that come at their time. */
export function newSchedule(post: (due: NewNotification) => Promise<void>) {
  let isFollowed = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const nextDue = () =>
    keptNotifications.read().find(({ at }) => at <= Date.now());

  /** One page after another: none posts what another just has. */
  const postDue = () =>
    navigator.locks.request(LOCK, async () => {
      // Read anew each time: what is taken back meanwhile mustn't come any more.
      for (let due; (due = nextDue());) {
        const { notification, at } = due;
        await post(notification);
        // Only now, or a page that closes would lose it.
        keptNotifications.remove(notification.identifier, at);
      }
    });

  function wait(): void {
    clearTimeout(timer);
    const next = Math.min(...keptNotifications.read().map(({ at }) => at));
    if (!isFollowed || next === Infinity) return;
    const ms = Math.max(0, Math.min(next - Date.now(), LONGEST_WAIT_MS));
    timer = setTimeout(() => void look(), ms);
  }

  async function look(): Promise<void> {
    try {
      await postDue();
      wait();
    } catch (error) {
      console.warn('[notify] Could not post what was due:', error);
      clearTimeout(timer);
      timer = setTimeout(() => void look(), LONGEST_WAIT_MS);
    }
  }

  return {
    /** From now on, what is due is posted. */
    follow(): void {
      isFollowed = true;
      wait();
    },
    async addAsync(notification: NewNotification, at: Date): Promise<void> {
      keptNotifications.put(notification, at);
      wait();
    },
    listAsync: async (): Promise<ScheduledNotification[]> =>
      keptNotifications.read().map(({ notification, at }) => ({
        ...notification,
        at: new Date(at),
      })),
    removeAsync: async (identifier: string) =>
      keptNotifications.remove(identifier),
  };
}
