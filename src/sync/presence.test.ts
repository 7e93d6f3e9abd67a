import { expect, test, vi } from 'vitest';

import { twoInChat } from '../../test/chatPhone';

const { amal, omar, chat } = await twoInChat({
  with: () => import('./presence'),
});

test('only people of a chat are believed to write in it', async () => {
  const { applyTyping, useTypingStore } = amal.app;
  const typists = () => useTypingStore.getState().typingByConversation[chat];
  const stranger = crypto.randomUUID();
  await applyTyping(chat, { userId: stranger, state: 'typing' });
  await applyTyping(chat, { userId: omar.userId, state: 'recording' });
  expect(typists()).toEqual({ [omar.userId]: 'recording' });

  // Who stops before they are believed doesn't write for ever.
  await applyTyping(chat, { userId: omar.userId, state: 'idle' });
  await Promise.all(
    (['typing', 'idle'] as const).map((state) =>
      applyTyping(chat, { userId: omar.userId, state }),
    ),
  );
  expect(typists()).toEqual({});
});

test('people are online while their chat says so, then as the server saw them last', async () => {
  const { applyPresence, isEntryOnline, useOnlineStore } = amal.app;
  const says = (present: string[] | null) =>
    applyPresence(chat, present, amal.userId);
  const isOnline = () =>
    isEntryOnline(useOnlineStore.getState().byUser[omar.userId]);

  // Strangers in the channel are believed nothing.
  await says([amal.userId, crypto.randomUUID()]);
  expect(useOnlineStore.getState().byUser).toEqual({});

  await says([omar.userId]);
  expect(isOnline()).toBe(true);
  await says(null);
  expect(isOnline()).toBe(false);
  await Promise.all([says([omar.userId]), says(null)]);
  expect(isOnline()).toBe(false);

  // Somebody who has the application open doesn't seem away for a moment.
  await says([omar.userId]);
  await omar.app.supabase.rpc('touch_last_seen');
  const shown: boolean[] = [];
  useOnlineStore.subscribe(() => shown.push(isOnline()));
  await says(null);
  expect(useOnlineStore.getState().byUser[omar.userId]?.online).toBe(false);
  expect(shown).not.toContain(false);
});

test('whoever has just come is here, also after a lost request', async () => {
  let losses = 1;
  omar.setFate((url) =>
    url.endsWith('touch_last_seen') && losses-- > 0 ? 'is lost' : 'arrives',
  );
  const seenAt = async () => {
    const target = { target: omar.userId };
    const { data } = await amal.app.supabase.rpc('get_last_seen', target);
    return String(data);
  };
  const before = await seenAt();
  const stop = omar.app.startLastSeenHeartbeat();
  await vi.waitUntil(async () => (await seenAt()) > before, 10_000);
  stop();
});
