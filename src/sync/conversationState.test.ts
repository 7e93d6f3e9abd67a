import { expect, test, vi } from 'vitest';

import { type ChatPhone, newChatPhone } from '../../test/chatPhone';
import { done } from '../../test/people';

vi.spyOn(console, 'info').mockReturnValue();
vi.spyOn(console, 'warn').mockReturnValue();

const amal = await newChatPhone('amal', {
  with: () => [
    import('../crypto/encryptByDefault'),
    import('../database/dao/outboxDao'),
    import('../features/chat/actions/changeMessage'),
  ],
});
const omar = await newChatPhone('omar');

/** What the server can read of a chat, beside its own notes. */
async function leaked({ app }: ChatPhone, chat: string) {
  const messages = await done(
    app.supabase
      .from('messages')
      .select('content')
      .eq('conversation_id', chat)
      .neq('message_type', 'system')
      .not('content', 'is', null),
  );
  const files = await done(
    app.supabase
      .from('attachments')
      .select('thumbnail')
      .eq('conversation_id', chat)
      .eq('encryption_version', 0),
  );
  return [...messages.map(({ content }) => content), ...files];
}

const isChatRead = (url: string, init?: RequestInit) =>
  url.includes('/v1/conversations?') && (init?.method ?? 'GET') === 'GET';

test('a readable chat is encrypted before anything new leaves, or it waits', async () => {
  const { app } = amal;
  const { setEnabled } = app.useEncryptByDefaultStore.getState();
  await setEnabled(false);
  const chat = await app.openDirectConversation(omar.userId);
  await amal.send(chat, 'old');
  await setEnabled(true);

  const db = await app.getDatabase();
  const attempts = async () =>
    (await db.getFirstAsync<{ count: number }>(
      'SELECT SUM(attempt_count) AS count FROM outbox',
    ))!.count;
  amal.setOnline(false);
  await amal.write(chat, 'new');
  await amal.sendFile(chat, new Uint8Array(9), { thumbnail: 'AAAA' });
  for (const refuses of [
    (url: string, init?: RequestInit) =>
      isChatRead(url, init) && Response.json([]),
    (url: string) =>
      url.includes('store_conversation_session_keys') &&
      Response.json({}, { status: 400 }),
  ]) {
    amal.setFate((url, init) => refuses(url, init) || 'arrives');
    amal.setOnline(true);
    const before = await attempts();
    await app.makeWaitingMessagesDue();
    await expect.poll(attempts).toBeGreaterThan(before);
    expect((await amal.read(chat)).at(-1)?.syncStatus).toBe('sending');
    expect(await leaked(omar, chat)).toEqual(['old']);
  }
  amal.setFate(() => 'arrives');
  await app.makeWaitingMessagesDue();
  await expect.poll(() => omar.texts(chat)).toEqual(['old', 'new', null]);
  await expect
    .poll(() => omar.files(chat))
    .toMatchObject([{ encryptionVersion: 1 }]);

  const [old] = await amal.read(chat);
  await app.editMessage(old!, 'older');
  await expect.poll(() => omar.texts(chat)).toEqual(['older', 'new', null]);
  expect(await leaked(omar, chat)).toEqual(['older']);
});

test('a new phone seals what it writes in an encrypted chat that the server calls readable', async () => {
  const sara = await newChatPhone('sara');
  const chat = await sara.app.openDirectConversation(omar.userId);
  await sara.send(chat, 'from the old phone');
  const row: object = await done(
    omar.app.supabase.from('conversations').select('*').eq('id', chat).single(),
  );

  const phone = await newChatPhone('new', { number: sara.number });
  phone.setFate((url, init) =>
    isChatRead(url, init)
      ? Response.json([{ ...row, encryption_version: 0, current_epoch: 0 }])
      : 'arrives',
  );
  await phone.app.catchUpAllConversations();
  await phone.write(chat, 'from the new one');
  await expect.poll(() => omar.texts(chat)).toContain('from the new one');
  expect(await leaked(omar, chat)).toEqual([]);
});
