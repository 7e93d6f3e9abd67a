// Shows the application's notifications, and keeps what is pressed on them until
// a page of it takes that: see src/platform/notifications.web.ts.

addEventListener('install', () => self.skipWaiting());

async function keep({ action, reply, notification }) {
  const response = {
    at: Date.now(),
    actionIdentifier: action,
    userText: reply,
    notification: notification.data.shown,
  };
  const pressed = await caches.open('pressed-notifications');
  const body = JSON.stringify(response);
  await pressed.put(`/${crypto.randomUUID()}`, new Response(body));
}

async function respond(event) {
  const { action, notification } = event;
  if (action === '') notification.close();
  await keep(event);
  const [page] = await self.clients.matchAll({
    type: 'window',
    includeUncontrolled: true,
  });
  // Without a page nobody could send what was typed.
  if (!page) return self.clients.openWindow('/');
  page.postMessage('pressed');
  if (notification.data.opening.includes(action)) await page.focus();
}

addEventListener('notificationclick', (event) =>
  event.waitUntil(respond(event)),
);
