import { expect, test, vi } from 'vitest';

import { newChatPhone } from '../../../test/chatPhone';
import { done } from '../../../test/people';

const HERE = { latitude: 33.9, longitude: 35.5, accuracy: 10 };

/** Amal's and Omar's phones, and their chat. */
async function start() {
  vi.spyOn(console, 'warn').mockReturnValue();
  const omar = await newChatPhone('omar');
  const amal = await newChatPhone('amal', {
    with: () => [
      import('./liveLocation'),
      import('../../platform/position.node'),
      import('../../services/accountSlots'),
      import('../../services/accountSwitch'),
      import('../../media/locationService'),
      import('../../sync/cards'),
      import('../../sync/deleteConversation'),
      import('../chat/sending/changeMessage'),
    ],
  });
  const chat = await done<string>(
    amal.app.supabase.rpc('create_direct_conversation', {
      other_user: omar.userId,
    }),
  );
  const rows = async () => {
    const { data } = await omar.app.supabase
      .from('live_locations')
      .select('latitude, stopped_at')
      .eq('conversation_id', chat);
    return (data ?? []).map(({ latitude, stopped_at }) =>
      stopped_at === null ? latitude : 'stopped',
    );
  };
  return { amal, omar, chat, rows };
}

test('a sharing ends without a network as soon as there is one, and with the phone that began it', async () => {
  const { amal, chat, rows } = await start();
  const stopServices = amal.app.startEndingLiveLocations();
  await amal.app.startLiveLocation(chat, 15, HERE);
  expect(await rows()).toEqual([33.9]);
  amal.setOnline(false);
  void amal.app.stopActiveLiveLocation();
  expect(amal.app.getActiveLiveLocation()).toBeNull();
  expect(await rows()).toEqual([33.9]);
  amal.setOnline(true);
  await expect.poll(rows).toEqual(['stopped']);

  await amal.app.startLiveLocation(chat, 60, HERE);
  amal.end();
  expect(await rows()).toEqual([33.9]);
  await amal.reopen();
  expect(amal.app.getActiveLiveLocation()).toBeNull();
  amal.app.startEndingLiveLocations();
  await expect.poll(rows).toEqual(['stopped']);
  stopServices();
});

test('one that can’t be ended yet holds up no other', async () => {
  const { amal, chat, rows } = await start();
  const first = await amal.app.startLiveLocation(chat, 480, HERE);
  amal.setFate((url, init) =>
    url.includes('stop_location') && `${init?.body}`.includes(first.expiresAt)
      ? 'is lost'
      : 'arrives',
  );
  await amal.app.startLiveLocation(chat, 15, HERE);
  void amal.app.stopActiveLiveLocation();
  await expect.poll(rows).toEqual(['stopped']);
});

test('a sharing that an account left without a network ends from another account', async () => {
  const { amal, chat, rows } = await start();
  const { userId } = amal;
  amal.app.rememberAccount({
    ...{ slot: '', userId, username: 'amal', displayName: 'Amal' },
    ...{ avatarUrl: null, phone: null },
  });
  await amal.app.startLiveLocation(chat, 480, HERE);
  amal.setOnline(false);
  await amal.app.switchToSlot('1');
  await amal.wake();
  amal.app.startEndingLiveLocations();
  expect(await rows()).toEqual([33.9]);
  amal.setOnline(true);
  await expect.poll(rows).toEqual(['stopped']);
});

test('a sharing ends when its message is taken back, and with its chat on this phone', async () => {
  const { amal, omar, rows } = await start();
  const chat = await amal.app.openDirectConversation(omar.userId);
  const stopServices = amal.app.startEndingLiveLocations();
  const { expiresAt } = await amal.app.startLiveLocation(chat, 15, HERE);
  const place = { lat: 33.9, lng: 35.5, label: 'Here', live: true, expiresAt };
  await amal.app.sendCard({
    conversationId: chat,
    senderId: amal.userId,
    messageType: 'location',
    content: amal.app.locationToContent(place),
  });
  const [message] = await amal.read(chat);
  expect(await rows()).toEqual([33.9]);
  await amal.app.deleteForEveryone(message ?? expect.fail());
  await expect.poll(rows).toEqual(['stopped']);

  await amal.app.startLiveLocation(chat, 60, HERE);
  await amal.send(chat, 'Do you see me?');
  expect(await rows()).toEqual([33.9]);
  await amal.app.deleteChatLocally(chat);
  await expect.poll(rows).toEqual(['stopped']);
  stopServices();
});

test('a beginning whose answer is lost comes to nothing', async () => {
  const { amal, chat, rows } = await start();
  amal.setFate((url) =>
    url.includes('start_location') ? 'arrives late' : 'arrives',
  );
  await expect(amal.app.startLiveLocation(chat, 15, HERE)).rejects.toThrow(
    'server',
  );
  await amal.whenArrived();
  expect(amal.app.getActiveLiveLocation()).toBeNull();
  await expect.poll(rows).toEqual(['stopped']);
});

test('positions go out in front only, until one is refused', async () => {
  const { amal, omar, chat, rows } = await start();
  vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true });
  await amal.app.startLiveLocation(chat, 15, HERE);
  const move = async (latitude: number) => {
    amal.app.carryTo({ position: { ...HERE, latitude } });
    await vi.advanceTimersByTimeAsync(15_000);
  };
  amal.app.setAppVisibility('background');
  await move(34);
  expect(await rows()).toEqual([33.9]);
  amal.app.setAppVisibility('active');
  await move(35);
  await expect.poll(rows).toEqual([35]);

  const block = { blocker_id: omar.userId, blocked_id: amal.userId };
  await done(omar.app.supabase.from('blocked_users').insert(block));
  expect(await rows()).toEqual([]);
  // The pause begins when the last position has arrived.
  await move(36);
  await expect.poll(() => amal.app.getActiveLiveLocation()).toBeNull();
});
