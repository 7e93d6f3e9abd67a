/*
 * Checks which reminders wait on a phone, first by handing a crowd of tasks straight to
 * `reconcileReminders`, then by changing tasks and a chat lock while `followTodoReminders`
 * listens. Both tests use the same phone and compare its whole schedule, so the first one empties
 * it at its end.
 */
import { expect, test, vi } from 'vitest';

import { twoInChat } from '../../../test/chatPhone';

const { amal, chat } = await twoInChat({
  with: () => [
    import('../../platform/notifications.node'),
    import('../../services/accountSlots'),
    import('../../services/chatLock'),
    import('./todoReminders'),
    import('./todoService'),
  ],
});
const { app } = amal;

const inHours = (hours: number) =>
  new Date(Date.now() + hours * 3_600_000).toISOString();

/**
 * Changes reach the schedule in the background, hence the waiting. The list must match in full and
 * in order.
 */
const says = (waiting: unknown[]) =>
  vi.waitFor(
    async () =>
      expect(
        (await app.notifications.listScheduledAsync()).map(
          ({ title, body, at }) => [title, body, at.toISOString()],
        ),
      ).toEqual(waiting),
    10_000,
  );

test('nobody’s many tasks take the reminders of others, least of all one’s own', async () => {
  // Places lie 3.6 seconds apart, so 60 tasks span less than four minutes and the groups below
  // stay soonest first, as the choice of reminders expects.
  const tasks = (ownerId: string, count: number, hours: number) =>
    Array.from({ length: count }, (_, place) => ({
      id: `${ownerId} ${hours} ${place}`,
      title: ownerId,
      done: false,
      dueAt: inHours(hours + place / 1_000),
      createdAt: inHours(-99),
      updatedAt: inHours(-99),
      completedAt: null,
      ownerId,
      assigneeId: amal.userId,
      conversationId: null,
      messageId: null,
      chatTitle: null,
    }));
  const own = amal.userId;
  const remindersOf = async () => {
    const counts: Record<string, number> = {};
    for (const { identifier } of await app.notifications.listScheduledAsync()) {
      const [name = ''] = identifier.split(' ');
      counts[name] = (counts[name] ?? 0) + 1;
    }
    return counts;
  };
  await app.reconcileReminders(
    [
      ...tasks('flood', 60, -9),
      ...tasks(own, 3, -8),
      ...tasks('flood', 60, 1),
      ...tasks('daughter', 2, 2),
      ...tasks(own, 60, 3),
    ],
    own,
  );
  // Of 50 places, one's own first 40 tasks come before all others. The last 10 go round in turn:
  // flood, daughter and own twice, then flood and own twice, which makes 4, 2 and 44. Of 10
  // nudges, one's own 3 come first and flood gets the other 7.
  expect(await remindersOf()).toEqual({
    'todonudge:flood': 7,
    [`todonudge:${own}`]: 3,
    'todo:flood': 4,
    'todo:daughter': 2,
    [`todo:${own}`]: 44,
  });
  await app.reconcileReminders([], own);
  expect(await remindersOf()).toEqual({});
});

test('open tasks remind at their time and then in the morning, each account of its own', async () => {
  const other = { kind: 'task', taskId: 'work', recipientId: 'work' };
  const ofWork = {
    identifier: 'todo:work',
    title: 'Work',
    body: '',
    data: other,
    channel: 'messages',
  };
  const later = new Date(inHours(48));
  const work = ['Work', '', later.toISOString()];
  // Must come before the following starts: a reminder for an account this phone does not know
  // would be cancelled in the first run.
  app.rememberAccount({
    slot: '1',
    userId: 'work',
    username: 'work',
    displayName: 'Work',
    avatarUrl: null,
    phone: null,
  });
  await app.notifications.scheduleAsync(ofWork, later);
  const stop = app.followTodoReminders(amal.userId);

  const [soon, yesterday] = [inHours(1), inHours(-24)];
  const about = { conversationId: chat };
  const paint = (await app.addTodo('Paint', soon, about))!;
  await app.addTodo('Whenever');
  await says([work, ['✅ To-Do', 'Paint', soon]]);
  await app.useChatLockStore.getState().setLocked(chat, true);
  await says([work, ['✅ To-Do', '', soon]]);

  // Once overdue, the task is wanted under another identifier, so the old reminder is cancelled
  // and a nudge takes its place.
  await app.setTodoDue(paint.id, yesterday);
  const nudge = new Date();
  nudge.setHours(9, 0, 0, 0);
  if (nudge.getTime() <= Date.now()) nudge.setDate(nudge.getDate() + 1);
  await says([work, ['⏰ Still open', '', nudge.toISOString()]]);

  // The page was closed at its time: it is still to be posted.
  const [, missed] = await app.notifications.listScheduledAsync();
  const at = new Date(yesterday);
  await app.notifications.scheduleAsync(missed!, at);
  // A reminder whose time has come is left as it is while its task is open. Otherwise it would
  // move on to the next morning unposted.
  await app.reconcileReminders((await app.listTodos()).open, amal.userId);
  await says([work, ['⏰ Still open', '', yesterday]]);
  await app.ringScheduled(missed!.identifier);

  await app.setTodoDone(paint.id, true);
  await says([work]);
  await vi.waitFor(async () =>
    expect(await app.notifications.listAsync()).toEqual([]),
  );

  await app.setTodoDone(paint.id, false);
  await says([work, ['⏰ Still open', '', nudge.toISOString()]]);
  stop();
  // The session has to end first, as the removal does nothing while somebody is signed in.
  app.useAuthStore.getState().setSession(null);
  await app.removeLeftTodoReminders();
  await says([work]);
});
