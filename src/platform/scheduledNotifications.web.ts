import { keyValueStore } from './keyValueStore';
import type {
  NewNotification,
  ScheduledNotification,
} from './notifications.types';

const KEY = 'ovu_scheduled_notifications';
const LOCK = 'scheduled-notifications';
/**
 * A timer stands still while the computer sleeps, and one of more than 24 days ends
 * at once.
 */
const LONGEST_WAIT_MS = 60_000;

type Kept = { notification: NewNotification; at: number };

const read = () => JSON.parse(keyValueStore.getItem(KEY) ?? '[]') as Kept[];

/** Leaves out what waits under this identifier, for `at` only if that is given. */
const without = (identifier: string, at?: number) =>
  read().filter(
    (kept) =>
      kept.notification.identifier !== identifier ||
      (at !== undefined && kept.at !== at),
  );

function write(all: Kept[]): void {
  if (all.length === 0) keyValueStore.removeItem(KEY);
  else keyValueStore.setItem(KEY, JSON.stringify(all));
}

/** What browsers can't keep for a page: notifications that come at their time. */
export function newSchedule(post: (due: NewNotification) => Promise<void>) {
  let isFollowed = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  /** One page after another: none posts what another just has. */
  const postDue = () =>
    navigator.locks.request(LOCK, async () => {
      for (const { notification, at } of read()) {
        if (at > Date.now()) continue;
        await post(notification);
        // Only now, or a page that closes would lose it.
        write(without(notification.identifier, at));
      }
    });

  function wait(): void {
    clearTimeout(timer);
    const next = Math.min(...read().map(({ at }) => at));
    if (!isFollowed || next === Infinity) return;
    const ms = Math.max(0, Math.min(next - Date.now(), LONGEST_WAIT_MS));
    timer = setTimeout(() => void look(), ms);
  }

  async function look(): Promise<void> {
    await postDue().catch((error: unknown) => {
      console.warn('[notify] Could not post what was due:', error);
      isFollowed = false; // Until the next opening.
    });
    wait();
  }

  return {
    /** From now on, what is due is posted. */
    follow(): void {
      isFollowed = true;
      wait();
    },
    async addAsync(notification: NewNotification, at: Date): Promise<void> {
      const others = without(notification.identifier);
      write([...others, { notification, at: at.getTime() }]);
      wait();
    },
    listAsync: async (): Promise<ScheduledNotification[]> =>
      read().map(({ notification, at }) => ({
        ...notification,
        at: new Date(at),
      })),
    removeAsync: async (identifier: string) => write(without(identifier)),
  };
}
