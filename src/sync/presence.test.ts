import { afterAll, expect, test, vi } from 'vitest';

import { newChatPhone } from '../../test/chatPhone';

test('people are online while their chat says so, then as the server saw them last', async () => {
  vi.spyOn(console, 'info').mockReturnValue();
  const amal = await newChatPhone('amal');
  const omar = await newChatPhone('omar');
  afterAll(() => [amal, omar].forEach((phone) => phone.end()));
  const chat = await amal.app.openDirectConversation(omar.userId);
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
