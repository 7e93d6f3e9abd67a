import { expect, test, vi } from 'vitest';

import { twoInChat } from '../../../test/chatPhone';

const { amal, omar, chat } = await twoInChat({
  with: () => [
    import('../../platform/notifications.node'),
    import('../../services/chatChanges'),
    import('../../services/chatLock'),
    import('../../services/visibleChat'),
    import('../chat/sending/changeMessage'),
    import('../notifications/notificationChoices'),
    import('../notifications/privacy'),
    import('./eventTickets'),
    import('./productivityService'),
    import('./reminders'),
  ],
});
const TOMORROW = new Date(Date.now() + 86_400_000);
const { app } = omar;
const stop = app.followReminders(omar.userId);

const arrived = (messageId: string) =>
  vi.waitUntil(async () =>
    (await omar.read(chat)).find(({ id }) => id === messageId),
  );

async function said() {
  const scheduled = await app.notifications.listScheduledAsync();
  const tray = await app.notifications.listAsync();
  return {
    waiting: scheduled.map(({ title, body }) => [title, body]),
    shown: tray.map(({ request: { content } }) => [
      content.title,
      content.body,
    ]),
  };
}

const says = (waiting: string[][], shown: string[][] = []) =>
  vi.waitFor(
    async () => expect(await said()).toEqual({ waiting, shown }),
    10_000,
  );

test('a reminder says what its message may say by now, and goes with it', async () => {
  const id = await amal.send(chat, 'Bring the *lamp*');
  const message = await arrived(id);
  await app.setReminder('message_reminder', message, new Date(0));
  await app.setReminder('message_reminder', message, TOMORROW);
  const title = expect.stringMatching(/^⏰ Reminder · ./);
  const unnamed = 'You asked to be reminded about a message.';
  await says([[title, 'Bring the lamp']]);

  await app.useChatLockStore.getState().setLocked(chat, true);
  await says([['⏰ Reminder', unnamed]]);
  await app.useChatLockStore.getState().setLocked(chat, false);
  await says([[title, 'Bring the lamp']]);

  // Its chat is open when the time comes.
  const leave = app.setFocusedConversation(chat);
  const [due] = await app.notifications.listScheduledAsync();
  expect(due).toMatchObject({
    at: TOMORROW,
    data: { conversationId: chat, messageId: id, recipientId: omar.userId },
  });
  await app.ringScheduled(due!.identifier);
  await amal.send(chat, 'And the map');
  await omar.open(chat);
  await says([], [[title, 'Bring the lamp']]);
  leave();

  await app.setReminder('message_reminder', message, TOMORROW);
  await amal.app.deleteForEveryone((await amal.read(chat))[0]!);
  await says([]);
});

test('an event is announced an hour before, and by no name where none may be read', async () => {
  const query = async () => ({ state: 'granted' });
  vi.stubGlobal('navigator', { permissions: { query } });
  omar.setOnline(false);
  const event = await app.insertOutgoingMessage({
    conversationId: chat,
    senderId: omar.userId,
    messageType: 'event',
    content: JSON.stringify({ title: 'Dinner' }),
  });
  await app.scheduleEventReminder(event, TOMORROW.toISOString());
  await says([['📅 Starting in 1 hour', 'Dinner']]);
  const [{ at } = { at: null }] = await app.notifications.listScheduledAsync();
  expect(at).toEqual(new Date(TOMORROW.getTime() - 3_600_000));
  app.setShowMessageText(false);
  app.chatsChanged([chat]);
  await says([['📅 Starting in 1 hour', 'Event']]);
  app.setShowMessageText(true);

  const soon = new Date(Date.now() + 1_800_000);
  await app.scheduleEventReminder(event, soon.toISOString());
  await says([]);
  await app.deleteForMe(event);
  omar.setOnline(true);
});

test('the ticket of a guest counts once, and only for who made the event', async () => {
  const eventId = await amal.app.createEvent({
    conversationId: chat,
    title: 'Dinner',
    startsAt: TOMORROW.toISOString(),
  });
  const checkIn = ({ app }: typeof amal) =>
    app.checkInAttendee(eventId, omar.userId);
  await expect(checkIn(amal)).rejects.toThrow('Ticket not valid');
  await app.respondToEvent(eventId, 'going');
  const known = { displayName: expect.any(String), eventTitle: 'Dinner' };
  expect(await checkIn(amal)).toEqual({ ...known, alreadyCheckedIn: false });
  expect(await checkIn(amal)).toEqual({ ...known, alreadyCheckedIn: true });
  await expect(checkIn(omar)).rejects.toThrow('Only the person who made');
});

test('one of a message that waits to be sent leads to it afterwards', async () => {
  omar.setOnline(false);
  const message = (await omar.write(chat, 'On my way'))!;
  await app.setReminder('message_reminder', message, TOMORROW);
  omar.setOnline(true);
  await vi.waitFor(async () => {
    const [waiting] = await app.notifications.listScheduledAsync();
    // Not always the last: that of the event above may still be on its way.
    const sent = (await omar.read(chat)).find(
      ({ clientMessageId }) => clientMessageId === message.clientMessageId,
    );
    expect(sent?.id).not.toBe(message.id);
    expect(waiting?.data.messageId).toBe(sent?.id);
  }, 10_000);

  // Nobody is reminded for an account that has left, nor is the next person here.
  const [waiting] = await app.notifications.listScheduledAsync();
  const data = { ...waiting!.data, recipientId: amal.userId };
  await app.notifications.scheduleAsync({ ...waiting!, data }, TOMORROW);
  await app.ringScheduled(waiting!.identifier);
  await says([]);
  await app.setReminder('message_reminder', message, TOMORROW);
  app.useAuthStore.getState().setSession(null);
  stop();
  await app.removeLeftReminders();
  await says([]);
});
