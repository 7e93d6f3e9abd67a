import { beforeAll, expect, test, vi } from 'vitest';

import { done } from '../../test/people';
import { type ChatPhone, newChatPhone } from '../../test/chatPhone';
import { ENCRYPTED_PLACEHOLDER } from '../crypto/placeholders';

beforeAll(() => {
  vi.spyOn(console, 'info').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
});

test('what was read on one phone is not new on another', async () => {
  const old = await newChatPhone('old');
  const omar = await newChatPhone('omar');
  const chat = await omar.app.openDirectConversation(old.userId);
  /** With its key: nobody has read what can't be opened yet. */
  const arrives = (phone: ChatPhone, count: number) =>
    expect
      .poll(async () =>
        (await phone.texts(chat)).filter(
          (text) => text !== ENCRYPTED_PLACEHOLDER,
        ),
      )
      .toHaveLength(count);
  const unread = ({ app, userId }: ChatPhone) =>
    app.getUnreadIncomingCount(chat, userId);

  await omar.write(chat, 'long ago');
  await omar.write(chat, 'yesterday');
  await arrives(old, 2);
  await old.open(chat);
  await omar.write(chat, 'just now');
  await arrives(old, 3);

  const receipts: string[] = [];
  const young = await newChatPhone('young', { linkedTo: old });
  young.setFate((url, init) => {
    if (url.includes('mark_messages')) receipts.push(String(init?.body));
    return 'arrives';
  });
  await arrives(young, 3);
  await expect.poll(() => unread(young)).toBe(1);
  await young.open(chat);
  const newest = (await young.read(chat)).at(-1)?.id;
  for (const body of receipts)
    expect(JSON.parse(body)).toMatchObject({ target_messages: [newest] });

  // The older phone was away meanwhile; so is the younger one now.
  await old.app.catchUpAllConversations();
  expect(await unread(old)).toBe(0);
  await omar.write(chat, 'later');
  await arrives(young, 4);
  young.setOnline(false);
  await arrives(old, 4);
  await old.open(chat);
  expect(await unread(young)).toBe(1);
  young.setOnline(true);
  await expect.poll(() => unread(young)).toBe(0);

  await young.app.markConversationUnread(chat, young.userId);
  await young.app.catchUpAllConversations();
  expect(await unread(young)).toBe(1);
});

test('what was missed stays new, though something later was read', async () => {
  const amal = await newChatPhone('amal', {
    with: () => import('../services/RealtimeManager'),
  });
  const tablet = await newChatPhone('tablet', { linkedTo: amal });
  const omar = await newChatPhone('omar');
  const chat = await omar.app.openDirectConversation(amal.userId);
  const unread = async ({ app, userId }: ChatPhone) => {
    await app.catchUpAllConversations();
    return app.getUnreadIncomingCount(chat, userId);
  };
  const statuses = async () =>
    (await omar.read(chat))
      .filter(({ messageType }) => messageType === 'text')
      .map(({ syncStatus }) => syncStatus);
  await omar.write(chat, 'known');
  await expect.poll(() => amal.texts(chat)).toEqual(['known']);
  await amal.open(chat);

  amal.setOnline(false);
  await omar.write(chat, 'missed');
  await expect.poll(() => tablet.texts(chat)).toHaveLength(2);
  // Live events flow again before the catch-up gets through.
  amal.setFate((url) =>
    url.includes('sync_messages') ? 'is lost' : 'arrives',
  );
  const joined = new Promise<void>((resolve) => {
    amal.app.RealtimeManager.onJoined(resolve);
  });
  amal.setOnline(true);
  await joined;
  await omar.write(chat, 'live');
  await expect.poll(() => amal.texts(chat)).toEqual(['known', 'live']);
  await amal.open(chat);
  expect(await unread(tablet)).toBe(1);

  amal.setFate(() => 'arrives');
  expect(await unread(amal)).toBe(1);
  await expect.poll(statuses).toEqual(['read', 'delivered', 'read']);
  await amal.open(chat);
  await expect.poll(statuses).toEqual(['read', 'read', 'read']);
  expect(await unread(tablet)).toBe(0);
});

test('nor for somebody who gives no read receipts', async () => {
  const old = await newChatPhone('old');
  const omar = await newChatPhone('omar');
  await done(
    old.app.supabase
      .from('user_settings')
      .upsert({ user_id: old.userId, privacy: { read_receipts: false } }),
  );
  const chat = await omar.app.openDirectConversation(old.userId);
  await omar.write(chat, 'long ago');
  await expect
    .poll(async () => (await omar.read(chat))[0]?.syncStatus)
    .toBe('delivered');

  const young = await newChatPhone('young', { linkedTo: old });
  await expect.poll(() => young.texts(chat)).toHaveLength(1);
  const unread = () => young.app.getUnreadIncomingCount(chat, young.userId);
  await expect.poll(unread).toBe(0);
  await omar.write(chat, 'now');
  await expect.poll(unread).toBe(1);
  await young.app.catchUpAllConversations();
  expect(await unread()).toBe(1);

  // Nor does a message that came before the first answer count as read.
  await young.app.processReceiptQueueOnce();
  const db = await young.app.getDatabase();
  await db.runAsync(`DELETE FROM sync_state WHERE key = 'read_marks_through'`);
  await young.app.catchUpAllConversations();
  expect(await unread()).toBe(1);
});
