import { expect, test, vi } from 'vitest';

import { newPhone } from '../../../test/phone';

/** Lies in a pocket, with a second account for work. */
async function openWorkPhone(name: string) {
  const phone = newPhone(name, { backendUrl: 'http://127.0.0.1:1' });
  const app = await phone.start(async () => ({
    ...(await import('./arrival')),
    ...(await import('../../platform/appState.node')),
    ...(await import('../../platform/notifications.node')),
    ...(await import('../../platform/secureStore')),
    ...(await import('../../services/accountSlots')),
    ...(await import('../../services/lockedChats')),
  }));
  app.setAppVisibility('background');
  app.rememberAccount({
    slot: '1',
    userId: 'worker',
    username: 'worker',
    displayName: 'Work',
    avatarUrl: null,
    phone: null,
  });
  return app;
}

test('the phone rings for its other account until the call is over', async () => {
  const app = await openWorkPhone('calls');
  const push = (invitationId: string, more: object) =>
    app.receive({
      data: {
        conversationId: 'desk',
        recipientId: 'worker',
        invitationId,
        ...more,
      },
    });
  const call = (invitationId: string, lastsMs: number) =>
    push(invitationId, {
      kind: 'call',
      callType: 'video',
      callerName: 'Sara',
      expiresAt: new Date(Date.now() + lastsMs).toISOString(),
    });
  const tray = async () => {
    const shown = await app.notifications.listAsync();
    return shown.map(({ request: { content } }) => [
      content.title,
      content.body,
    ]);
  };
  const rings = ['Sara · Work', 'Incoming video call'];
  const missed = ['Missed call from Sara · Work', 'Tap to view your calls.'];

  await call('first', 60_000);
  await call('first', 60_000);
  await vi.waitFor(async () => expect(await tray()).toEqual([rings]));
  await push('older', { kind: 'call_cancel' });
  await push('first', { kind: 'call_cancel' });
  await vi.waitFor(async () => expect(await tray()).toEqual([missed]));

  await call('second', 60_000);
  const [, second] = await vi.waitUntil(async () => {
    const shown = await app.notifications.listAsync();
    return shown.length === 2 && shown;
  });
  const data = app.pressNotification(second!, 'call_decline');
  await app.receive({ data });
  await vi.waitFor(async () => expect(await tray()).toEqual([missed]));

  // Both come at once to a phone that was out of reach for a moment.
  await Promise.all([
    call('short', 60_000),
    push('short', { kind: 'call_cancel' }),
  ]);
  await vi.waitFor(async () => expect(await tray()).toEqual([missed, missed]));

  // The phone was switched off when they called, and the next one rings out.
  await call('third', -1);
  await call('fourth', 200);
  await vi.waitFor(async () =>
    expect(await tray()).toEqual([missed, missed, missed, missed]),
  );
  expect(app.accountAlerts('1')).toBe(5);
});

test('a phone that sleeps tells of a group call, and for which account', async () => {
  const app = await openWorkPhone('rooms');
  await app.secureStore.setItemAsync(
    app.scopedKey(app.LOCKED_CHATS_KEY, '1'),
    '["secret"]',
  );
  const push = async (conversationId: string) => {
    const data = {
      kind: 'group_call',
      recipientId: 'worker',
      conversationId,
      roomId: `room of ${conversationId}`,
      callType: 'audio',
      groupName: 'Boats',
      callerName: 'Sara',
    };
    await app.receive({ data });
    const { title, body } = app.posted.at(-1)!;
    return [title, body];
  };
  expect(await push('desk')).toEqual([
    'Boats · Work',
    'Sara started a group voice call',
  ]);
  expect(await push('secret')).toEqual([
    'Wendral · Work',
    'Incoming voice call',
  ]);
  expect(app.accountAlerts('1')).toBe(2);
});
