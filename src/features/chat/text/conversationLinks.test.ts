import { expect, test } from 'vitest';

import { newPhone } from '../../../../test/phone';

test('the web addresses of a chat are listed, the newest message first', async () => {
  const app = await newPhone('links').start(async () => ({
    ...(await import('../../../database/client')),
    ...(await import('../../../database/dao/messagesDao')),
    ...(await import('../../../sync/outgoingMessages')),
    ...(await import('./conversationLinks')),
  }));
  const db = await app.getDatabase();
  await db.runAsync(
    `INSERT INTO conversations (id, kind, created_by, created_at, updated_at)
     VALUES ('chat', 'group', 'amal', '', '')`,
  );
  const write = (content: string, messageType?: 'poll') =>
    app.insertOutgoingMessage({
      conversationId: 'chat',
      senderId: 'amal',
      content,
      messageType,
    });
  const both = await write('www.example.org, then https://example.org/two.');
  await write('{"question":"https://example.org/poll"}', 'poll');
  await write('ovuwendral://u/omar');
  const newest = await write('See HTTP://example.org/three');

  const links = await app.getConversationLinks('chat');
  expect(links.map(({ url, messageId }) => [url, messageId])).toEqual([
    ['HTTP://example.org/three', newest.id],
    ['https://www.example.org', both.id],
    ['https://example.org/two', both.id],
  ]);
});
