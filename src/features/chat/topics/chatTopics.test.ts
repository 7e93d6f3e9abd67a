import { expect, test, vi } from 'vitest';

import { newPhone } from '../../../../test/phone';

const app = await newPhone('reader').start(async () => ({
  ...(await import('../../../database/client')),
  ...(await import('../../../services/chatChanges')),
  ...(await import('../../../sync/outgoingMessages')),
  ...(await import('../conversation/messageFeed')),
  ...(await import('./chatTopics')),
}));

let chats = 0;
/** A group that says these texts, one after another. */
async function groupOf(texts: string[]) {
  const id = `group ${(chats += 1)}`;
  let written = 0;
  async function write(more: string[]) {
    const db = await app.getDatabase();
    await db.runAsync(
      `INSERT INTO messages
         (id, client_message_id, conversation_id, sender_id, content, created_at)
       SELECT ?1 || (?3 + key), 'c' || (?3 + key), ?1, 'omar', value,
         strftime('%Y-%m-%dT%H:%M:%fZ', 1700000000 + ?3 + key, 'unixepoch')
       FROM json_each(?2)`,
      [id, JSON.stringify(more), written],
    );
    written += more.length;
    app.chatsChanged([id]);
  }
  await write(texts);
  const feed = app.createMessageFeed(id);
  await feed.reload();
  const topics = app.createChatTopics(id, feed);
  const inTopic = () => topics.store.getState().chosen?.feed.store.getState();
  return {
    id,
    feed,
    topics,
    write,
    inTopic,
    shown: () =>
      inTopic()
        ?.messages.map(({ content }) => content)
        .reverse(),
  };
}

test('a topic shows all of its messages, old ones too', async () => {
  const old = ['#trip one', '#food soup', '#Trip two'];
  const others = Array.from({ length: 300 }, (_, n) => `text ${n}`);
  const { topics, inTopic, shown, write } = await groupOf([
    ...old,
    ...others,
    '#trip three',
  ]);
  topics.choose('trip');
  expect(shown()).toEqual(['#trip three']);
  await topics.store.getState().chosen?.feed.loadOlder();
  expect(shown()).toEqual(['#trip one', '#Trip two', '#trip three']);
  while (inTopic()?.hasOlder)
    await topics.store.getState().chosen?.feed.loadOlder();
  expect(inTopic()).toMatchObject({ isLoadingOlder: false });

  await write(['#food bread', '#trip four']);
  await vi.waitFor(() => expect(shown()).toHaveLength(4));
  topics.choose('nothing');
  await topics.store.getState().chosen?.feed.loadOlder();
  expect(inTopic()).toMatchObject({ messages: [], hasOlder: false });
});
