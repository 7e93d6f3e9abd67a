import { expect, test, vi } from 'vitest';

import { sql } from '../../backend/sql';
import { newChatPhone } from '../../test/chatPhone';
import { ownServer } from '../../test/ownServer';
import { newGroup, signUp } from '../../test/people';

vi.spyOn(console, 'info').mockReturnValue();
vi.spyOn(console, 'warn').mockReturnValue();

test('who has sent very much to groups is heard there later, in order, and by friends at once', async () => {
  const { url, database } = await ownServer();
  const omar = await newChatPhone('omar', {
    url,
    with: () => [
      import('../database/dao/outboxDao'),
      import('../database/dao/reactionsDao'),
      import('../features/chat/sending/changeMessage'),
      import('./reactions'),
    ],
  });
  const { app, userId } = omar;
  const friends = [await signUp('amal', url), await signUp('lina', url)];
  const soup = await newGroup(omar.person, 'Soup', friends);
  const bread = await newGroup(omar.person, 'Bread', friends);
  const direct = await app.openDirectConversation(friends[0]!.id);
  await app.catchUpAllConversations();
  const first = await omar.send(soup, 'First');
  const useUp = (time: string) =>
    database.run(sql`
      update private.broadcast_allowances
      set used_until = now() + interval '10 minutes' + ${time}::interval`);
  await useUp('1 hour');

  const asked = new Set<unknown>();
  omar.setFate((path, init) => {
    if (init?.method === 'POST' && /v1\/messages/.test(path))
      asked.add(
        (JSON.parse(String(init.body)) as { client_message_id: string })
          .client_message_id,
      );
    return 'arrives';
  });
  app.stopMessageQueueWorker();
  const write = async (conversationId: string, content: string) => {
    const words = { conversationId, senderId: userId, content };
    return (await app.insertOutgoingMessage(words)).clientMessageId;
  };
  const one = await write(soup, 'One');
  const two = await write(bread, 'Two');
  const three = await write(soup, 'Three');
  const hello = await write(direct, 'Hello');
  app.startMessageQueueWorker();
  const states = async (chat: string) =>
    (await omar.read(chat)).map(({ syncStatus }) => syncStatus);
  await expect.poll(() => states(direct)).toEqual(['sent']);
  // The first one asks for all.
  expect([...asked]).toEqual([one, hello]);
  expect(await states(soup)).toEqual(['sent', 'sending', 'sending']);

  const sorry = 'That was a lot at once. Please try again in a few minutes.';
  await app.toggleReaction(first, soup, userId, '👍');
  expect((await app.getReactionsForMessages([first])).size).toBe(1);
  const [message] = await omar.read(soup);
  await expect(app.editMessage(message!, 'Last')).rejects.toThrow(
    new app.EditRefused(sorry),
  );

  // The server says when, and they go by themselves.
  await useUp('2 seconds');
  await app.makeWaitingMessagesDue();
  await expect.poll(() => states(bread)).toEqual(['sent']);
  await expect.poll(() => states(soup)).toEqual(['sent', 'sent', 'sent']);
  const arrived = await database.run<{ id: string }>(sql`
    select client_message_id as id from public.messages
    where message_type = 'text' order by created_at`);
  expect(arrived.slice(1).map(({ id }) => id)).toEqual([
    hello,
    one,
    two,
    three,
  ]);
});
