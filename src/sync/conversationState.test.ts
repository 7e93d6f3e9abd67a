import { expect, test, vi } from 'vitest';

import { type ChatPhone, newChatPhone } from '../../test/chatPhone';
import { done } from '../../test/people';

vi.spyOn(console, 'info').mockReturnValue();
vi.spyOn(console, 'warn').mockReturnValue();

const amal = await newChatPhone('amal', {
  with: () => [
    import('../crypto/encryptByDefault'),
    import('../database/dao/outboxDao'),
    import('../features/chat/sending/changeMessage'),
  ],
});
const omar = await newChatPhone('omar', {
  with: () => import('../crypto/encryptByDefault'),
});
// It would encrypt older chats by itself.
await omar.app.useEncryptByDefaultStore.getState().setEnabled(false);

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

  const db = await app.getDatabase();
  const attempts = async () =>
    (await db.getFirstAsync<{ count: number }>(
      'SELECT SUM(attempt_count) AS count FROM outbox',
    ))!.count;
  amal.setOnline(false);
  await setEnabled(true);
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

test('a phone seals what it writes in an encrypted chat that the server calls readable', async () => {
  const sara = await newChatPhone('sara');
  sara.setOnline(false);
  const { app } = amal;
  const chat = await app.openDirectConversation(sara.userId);
  await amal.send(chat, 'sealed');
  const row: object = await done(
    app.supabase.from('conversations').select('*').eq('id', chat).single(),
  );
  const left: string[] = [];
  sara.setFate((url, init) => {
    left.push(String(init?.body));
    return isChatRead(url, init)
      ? Response.json([{ ...row, encryption_version: 0, current_epoch: 0 }])
      : 'arrives';
  });
  sara.setOnline(true);
  await expect.poll(() => sara.texts(chat)).toEqual(['sealed']);
  await sara.write(chat, 'sealed, too');
  await expect.poll(() => amal.texts(chat)).toEqual(['sealed', 'sealed, too']);
  // An honest server would have refused it, after having read it.
  expect(left.join()).not.toContain('sealed, too');
});
