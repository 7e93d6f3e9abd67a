import { beforeEach, expect, test } from 'vitest';

import { newPhone } from '../../test/phone';

const ME = 'amal';
const at = (time: string) => `2026-03-10T${time}.000Z`;

async function startPhone() {
  const app = await newPhone('amal', { backendUrl: '' }).start(async () => ({
    ...(await import('./missedCalls')),
    ...(await import('../database/dao/callHistoryDao')),
    ...(await import('../database/dao/remoteMessagesDao')),
    ...(await import('../database/dao/profilesDao')),
    ...(await import('../services/serverClock')),
    ...(await import('../store/unreadBadgeStore')),
  }));
  return app;
}
let app: Awaited<ReturnType<typeof startPhone>>;
beforeEach(async () => {
  app = await startPhone();
  serverSays('12:00:00');
});

function serverSays(time: string) {
  const now = Date.now();
  app.noteServerTime(at(time), now, now);
}

/** The call itself, or its invitation that ran out. */
const record = (
  id: string,
  startedAt: string,
  more: Partial<Parameters<typeof app.recordCall>[0]> = {},
) =>
  app.recordCall({
    id,
    peerUserId: 'omar',
    peerName: 'Omar',
    conversationId: 'chat',
    callType: 'audio',
    direction: 'incoming',
    status: 'missed',
    startedAt: at(startedAt),
    durationSeconds: 0,
    ...more,
  });

/** What the server writes into the chat when the call has ended. */
const entryArrives = (
  id: string,
  endedAt: string,
  { duration = 0, sender = 'omar', outcome = 'missed' } = {},
) =>
  app.storeRemoteMessages(
    [
      {
        id,
        client_message_id: id,
        conversation_id: 'chat',
        sender_id: sender,
        message_type: 'system',
        content: JSON.stringify({
          event: 'call',
          call_type: 'voice',
          outcome,
          duration,
        }),
        ciphertext: null,
        encryption_version: 0,
        key_epoch: 0,
        reply_to_message_id: null,
        edited_at: null,
        deleted_at: null,
        expires_at: null,
        created_at: at(endedAt),
      },
    ],
    { userId: ME },
  );

test('one call is one row, whichever the phone learns of first', async () => {
  await entryArrives('call 1', '09:00:45');
  expect(await record('call 1', '09:00:00')).toBe(false);
  expect(await record('call 1', '09:00:00')).toBe(false);
  // Called again at once, while this phone was away: only the chat tells of it.
  await entryArrives('call 2', '09:01:40');
  expect(await record('call 3', '09:02:00')).toBe(true);
  await entryArrives('call 3', '09:02:45');
  await entryArrives('own', '11:00:00', { sender: ME });
  await entryArrives('endless', '11:00:00', { duration: 1e300 });
  // It stands in the chat where it ended.
  await entryArrives('long', '10:10:00', {
    duration: 600,
    outcome: 'completed',
  });
  const calls = await app.getCallHistory();
  expect(calls.map(({ id, startedAt }) => [id, startedAt])).toEqual([
    ['long', at('10:00:00')],
    ['call 3', at('09:02:00')],
    ['call 2', at('09:01:40')],
    ['call 1', at('09:00:45')],
  ]);
});

test('missed calls count from the sign-in, or from the last look at them', async () => {
  const missed = () => app.useUnreadBadgeStore.getState().missedCalls;
  await record('long ago', '09:00:00');
  const stop = app.followMissedCalls();
  await app.refreshMissedCallsBadge();
  expect(missed()).toBe(0);

  await record('declined', '12:01:00', { status: 'declined' });
  await record('made', '12:02:00', {
    direction: 'outgoing',
    status: 'cancelled',
  });
  await entryArrives('busy', '12:05:00', { outcome: 'busy' });
  await expect.poll(missed).toBe(2);
  expect((await app.getMissedCalls()).map(({ id }) => id)).toEqual([
    'busy',
    'declined',
    'long ago',
  ]);

  serverSays('12:10:00');
  const leaveList = app.seeMissedCalls();
  await expect.poll(missed).toBe(0);
  // Before the phone's idea of the server's time has come that far.
  await record('seen coming', '12:10:01');
  await app.refreshMissedCallsBadge();
  leaveList();
  await record('found later', '12:06:00', { conversationId: 'other' });
  await app.refreshMissedCallsBadge();
  expect(missed()).toBe(0);
  await record('later', '12:11:00');
  await expect.poll(missed).toBe(1);
  stop();
});

test('a caller bears the name that this phone has for them now', async () => {
  await entryArrives('entry', '09:00:00');
  const name = async () => (await app.getCallHistory())[0]?.peerName;
  expect(await name()).toBe('Wendral user');
  await app.upsertProfilesLocal([
    { id: 'omar', username: 'omar', display_name: 'Omar', avatar_url: null },
  ]);
  expect(await name()).toBe('Omar');
});
