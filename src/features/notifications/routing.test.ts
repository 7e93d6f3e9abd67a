import { expect, test, vi } from 'vitest';

import { newPhone } from '../../../test/phone';

test('a tap leads to its chat once, in whichever account it is', async () => {
  const phone = newPhone('taps', { backendUrl: 'http://127.0.0.1:1' });
  const app = await phone.start(async () => ({
    ...(await import('./routing')),
    ...(await import('../../platform/notifications.node')),
    ...(await import('../../platform/restart.node')),
    ...(await import('../../services/accountSlots')),
    ...(await import('../../store/dialogs')),
  }));
  for (const [slot, userId] of [
    ['', 'amal'],
    ['1', 'work'],
  ] as const)
    app.rememberAccount({
      slot,
      userId,
      username: userId,
      displayName: userId,
      avatarUrl: null,
      phone: null,
    });
  const tap = (data: object, button?: string) =>
    app.pressNotification(
      {
        date: 1,
        request: {
          identifier: 'any',
          content: {
            title: 'Omar · work',
            body: 'New message',
            data: { ...data },
          },
        },
      },
      button,
    );
  const opened: unknown[] = [];
  const open = (chat: unknown) => void opened.push(chat);
  const harbour = { conversationId: 'harbour', recipientId: 'amal' };

  // It started the application, and the screens are built anew afterwards.
  tap({ kind: 'message', ...harbour, senderName: 'Omar' });
  app.startNotificationRouting(open)();
  app.startNotificationRouting(open);
  await vi.waitFor(() =>
    expect(opened).toEqual([
      {
        type: 'open_chat',
        userId: 'amal',
        conversationId: 'harbour',
        name: 'Omar',
      },
    ]),
  );
  // It was about the chat that is left.
  app.askFirst({ title: 'Delete chat?', body: '', yes: 'Yes', onYes: vi.fn() });
  // What older ones of the chat stand for.
  tap({ kind: 'message', ...harbour, moreSummary: true });
  tap({ kind: 'task', taskId: 'paint', recipientId: 'amal' });
  tap({ ...harbour, recipientId: 'gone' });
  await vi.waitFor(() => expect(opened).toHaveLength(3));
  expect(opened.pop()).toEqual({ type: 'open_todo', userId: 'amal' });
  expect(app.useDialogStore.getState().queue).toEqual([]);
  expect(app.restartCount()).toBe(0);

  const reminder = { ...harbour, messageId: 'six' };
  tap({ kind: 'message_reminder', ...reminder });
  tap({ kind: 'event_reminder', ...reminder });
  await vi.waitFor(() =>
    expect(opened.splice(2)).toEqual([
      {
        type: 'open_chat',
        userId: 'amal',
        conversationId: 'harbour',
        messageId: 'six',
      },
    ]),
  );

  const call = { conversationId: 'harbour', invitationId: 'ring' };
  const ofAmal = { ...call, recipientId: 'amal' };
  tap({ kind: 'call', ...ofAmal });
  tap({ kind: 'call', ...ofAmal }, 'call_answer');
  tap({ kind: 'missed_call', ...ofAmal });
  // Whoever was invited by its link has no chat with the others.
  const room = { kind: 'group_call', conversationId: '', roomId: 'deck' };
  tap({ ...room, recipientId: 'amal' });
  await vi.waitFor(() =>
    expect(opened.slice(2)).toEqual([
      { type: 'open_call', userId: 'amal', ...call },
      { type: 'answer_call', userId: 'amal', ...call },
      { type: 'calls_tab', userId: 'amal' },
      { type: 'open_room', userId: 'amal', roomId: 'deck' },
    ]),
  );

  tap({ kind: 'event_reminder', ...reminder, recipientId: 'work' });
  await vi.waitFor(() => expect(app.restartCount()).toBe(1));
  expect(app.takePendingAccountAction()).toBe(null);
  tap({ conversationId: 'desk', recipientId: 'work', groupName: 'Boats' });
  await vi.waitFor(() => expect(app.restartCount()).toBe(2));
  expect(app.takePendingAccountAction()).toEqual({
    type: 'open_chat',
    userId: 'work',
    conversationId: 'desk',
    name: 'Boats',
  });
  tap({ kind: 'identity_review', recipientId: 'work' });
  await vi.waitFor(() => expect(app.restartCount()).toBe(3));
  expect(app.takePendingAccountAction()).toEqual({
    type: 'open_link',
    userId: 'work',
    path: '/settings/verify',
  });
});
