import { appState } from './appState';
import type {
  NotificationButton,
  NotificationResponse,
  Notifications,
  Presentation,
  ShownNotification,
} from './notifications.types';
import { isPhone, runPushTasks } from './pushes.web';
import { newSchedule } from './scheduledNotifications.web';
import { together } from './together';

const WORKER = '/notifications.js';
const TRAY = 'notifications';
/** Where the worker keeps what was pressed. */
const PRESSED = 'pressed-notifications';
const TAPPED = '';
/** Later nobody expects any more that it opens something. */
const TAP_LASTS_MS = 60_000;
/** An earlier version of the worker never answers, and all pages would wait. */
const ANSWER_WITHIN_MS = 5_000;

/** What the worker knows of one. */
type Held = {
  shown: ShownNotification;
  /** What of it brings the page to the front. */
  opening: string[];
};

type Options = NotificationOptions & {
  renotify: boolean;
  actions: {
    action: string;
    title: string;
    type: 'text' | 'button';
    placeholder?: string;
  }[];
};

const quietChannels = new Set<string>();
const buttonsOf = new Map<string, NotificationButton[]>();
const listeners = new Set<(response: NotificationResponse) => void>();
let handler: ((shown: ShownNotification) => Presentation) | null = null;
let starting: Promise<ServiceWorkerRegistration> | null = null;

/** What an earlier version has left there doesn't know today's orders. */
async function startNewest(): Promise<ServiceWorkerRegistration> {
  const tray = await navigator.serviceWorker.register(WORKER);
  // Without a network it is the newest that there is.
  await tray.update().catch(() => undefined);
  const next = tray.installing ?? tray.waiting;
  while (next && !['activated', 'redundant'].includes(next.state))
    await new Promise((resolve) => {
      next.addEventListener('statechange', resolve, { once: true });
    });
  return navigator.serviceWorker.ready;
}

function worker(): Promise<ServiceWorkerRegistration> {
  starting ??= startNewest().catch((error: unknown) => {
    starting = null;
    throw error;
  });
  return starting;
}

/** To show one, or to take it away. */
type Order = { tag: string; title?: string; options?: Options };

type Answer = ShownNotification[] | string | null;

/**
 * Orders, or the question what stands in the tray. They go to the worker, which has a
 * thread of its own: here, each notification would take time from the screen. One
 * after another, for all pages: while the browser lists notifications it forgets
 * those that are just being shown.
 */
const ask = async (orders?: Order[]): Promise<ShownNotification[]> =>
  navigator.locks.request(TRAY, async () => {
    const { active } = await worker();
    const { port1: answers, port2 } = new MessageChannel();
    const answer = await new Promise<Answer>((resolve) => {
      answers.onmessage = ({ data }: MessageEvent<Answer>) => resolve(data);
      setTimeout(resolve, ANSWER_WITHIN_MS, 'The worker does not answer');
      active?.postMessage(orders, [port2]);
    });
    if (typeof answer !== 'string') return answer ?? [];
    // The next one asks a newer worker.
    starting = null;
    throw new Error(answer);
  });

const order = together(async (orders: Order[]) => void (await ask(orders)));

/** `opens`: it brings the page to the front. */
type Pressed = NotificationResponse & { at: number; opens: boolean };

/** Once, whichever page looks first. */
async function takePressed(): Promise<Pressed[]> {
  const pressed = await caches.open(PRESSED);
  const found = [];
  for (const key of await pressed.keys()) {
    const response = await (await pressed.match(key))?.json();
    if (await pressed.delete(key)) found.push(response);
  }
  return found;
}

/** `wasOpen`: this page was there when it was pressed. */
async function respond(wasOpen: boolean): Promise<void> {
  if (listeners.size === 0) return;
  const isInFront = wasOpen && appState.current() === 'active';
  for (const { at, opens, ...response } of await takePressed()) {
    if (!opens && !isInFront) runPushTasks({ data: response });
    else if (Date.now() - at < TAP_LASTS_MS)
      for (const listener of listeners) listener(response);
  }
}

const hear = (wasOpen: boolean): void =>
  void respond(wasOpen).catch((error: unknown) =>
    console.error('[push] Could not see what was pressed:', error),
  );

const isAvailable =
  isPhone && 'serviceWorker' in navigator && 'Notification' in window;

const schedule = newSchedule((due) => inBrowser.postAsync(due));

const inBrowser: Notifications = {
  isAvailable,
  most: Infinity,
  tapped: TAPPED,
  async createChannelAsync(id, { importance }) {
    if (importance === 'low') quietChannels.add(id);
    else quietChannels.delete(id);
  },
  setButtonsAsync: async (category, buttons) =>
    void buttonsOf.set(category, buttons),
  setHandler(next) {
    handler = next;
    // Before, what is due would be lost in front.
    schedule.follow();
  },
  async postAsync({
    identifier,
    channel,
    category = '',
    silent = quietChannels.has(channel),
    ...content
  }) {
    const shown: ShownNotification = {
      date: Date.now(),
      request: {
        identifier,
        content: { ...content, categoryIdentifier: category || null },
      },
    };
    const isInFront = appState.current() === 'active';
    const how = isInFront ? handler?.(shown) : null;
    // In front, nothing is shown that nobody speaks for.
    if (isInFront && !how?.list) return;

    const buttons = buttonsOf.get(category) ?? [];
    const opening = buttons.filter(({ opensApp }) => opensApp);
    const isSilent = silent || how?.sound === false;
    const options: Options = {
      body: content.body,
      icon: '/favicon.ico',
      silent: isSilent,
      renotify: !isSilent,
      // Or browsers forget it after half a minute, which no phone does.
      requireInteraction: true,
      actions: buttons.map(({ identifier: action, title, field }) => ({
        action,
        title,
        type: field ? 'text' : 'button',
        placeholder: field?.placeholder,
      })),
      data: {
        shown,
        opening: [TAPPED, ...opening.map((button) => button.identifier)],
      } satisfies Held,
    };
    await order({ tag: identifier, title: content.title, options });
  },
  scheduleAsync: schedule.addAsync,
  listScheduledAsync: schedule.listAsync,
  cancelScheduledAsync: schedule.removeAsync,
  listAsync: () => ask(),
  dismissAsync: (identifier) => order({ tag: identifier }),
  onResponse(listener) {
    listeners.add(listener);
    if (listeners.size === 1) hear(false);
    return () => listeners.delete(listener);
  },
  // The first listener gets what was pressed before.
  takeLastResponse: () => null,
};

export const notifications: Notifications = isAvailable
  ? inBrowser
  : {
      ...inBrowser,
      postAsync: async () => undefined,
      scheduleAsync: async () => undefined,
      listAsync: async () => [],
      dismissAsync: async () => undefined,
      onResponse: () => () => undefined,
    };

if (isAvailable)
  navigator.serviceWorker.addEventListener('message', () => hear(true));
