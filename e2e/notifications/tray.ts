import type { Page } from 'playwright-core';

import { newPhone, type PhoneSettings } from '../phone';
import { moveIn } from '../signUp';

// What a service worker has besides.
declare const registration: ServiceWorkerRegistration;
declare const NotificationEvent: new (type: string, init: object) => Event;

type ShownInBrowser = Notification & { actions: { title: string }[] };

/** The application keeps it while it changes something there. */
const TRAY = 'notifications';

/** Somebody who wants to be told, once the server knows where. */
export async function openToldPhone(name: string, settings?: PhoneSettings) {
  const { page, context } = await newPhone(settings);
  await context.grantPermissions(['notifications']);
  const registered = page.waitForResponse(/claim_push_token/);
  const person = await moveIn(page, name, settings?.address);
  await registered;
  return { page, ...person };
}

/** What its notifications say, and the buttons below, the oldest first. */
export const trayOf = (page: Page): Promise<string[][]> =>
  page.evaluate(async (lock) => {
    const worker = await navigator.serviceWorker.ready;
    const all = (await navigator.locks.request(lock, () =>
      worker.getNotifications(),
    )) as ShownInBrowser[];
    return all
      .sort((one, other) => one.data.shown.date - other.data.shown.date)
      .map(({ title, body, actions }) => [
        title,
        body,
        ...actions.map((button) => button.title),
      ]);
  }, TRAY);

/** The page learns that another lies before it, or none any more. */
export const setHidden = (page: Page, hidden: boolean): Promise<void> =>
  page.evaluate((value) => {
    const visibilityState = value ? 'hidden' : 'visible';
    for (const [name, state] of Object.entries({
      hidden: value,
      visibilityState,
    }))
      Object.defineProperty(document, name, {
        configurable: true,
        value: state,
      });
    document.dispatchEvent(new Event('visibilitychange'));
  }, hidden);

/** Somebody clicks the notification that says this, or types an answer there. */
export const press = (page: Page, text: string, answer?: string) =>
  pressButton(page, text, answer === undefined ? '' : 'reply', answer);

export async function pressButton(
  page: Page,
  text: string,
  button: string,
  answer?: string,
): Promise<void> {
  const [worker] = page.context().serviceWorkers();
  if (!worker) throw new Error('Nothing shows notifications');
  await worker.evaluate(
    async ([lock, body, action, reply]) => {
      const all = await navigator.locks.request(lock, () =>
        registration.getNotifications(),
      );
      const notification = all.find((one) => one.body === body);
      if (!notification) throw new Error(`Nothing says "${body}"`);
      const press = { notification, action, reply };
      dispatchEvent(new NotificationEvent('notificationclick', press));
    },
    [TRAY, text, button, answer] as const,
  );
}
