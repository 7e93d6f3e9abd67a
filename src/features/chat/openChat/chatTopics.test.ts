import { expect, test } from 'vitest';

import { newPhone } from '../../../../test/phone';

const app = await newPhone('reader').start(async () => ({
  ...(await import('../../../database/client')),
  ...(await import('../../../database/dao/sessionKeysDao')),
  ...(await import('../../../platform/sodium')),
  ...(await import('../../../services/chatChanges')),
  ...(await import('../../../sync/outgoingMessages')),
  ...(await import('./messageFeed')),
  ...(await import('./chatTopics')),
}));

/** A group in which these texts were written, one after another. */
async function groupOf(texts: string[]) {
  const id = crypto.randomUUID();
  const db = await app.getDatabase();
  let written = 0;
  async function write(...more: string[]) {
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
  await write(...texts);
  const feed = app.createMessageFeed(id);
  await feed.reload();
  const topics = app.createChatTopics(id, feed);
  const chosen = () => topics.store.getState().chosen;
  const textsOf = (from = feed) =>
    from.store
      .getState()
      .messages.map(({ content }) => content)
      .reverse();
  return {
    id,
    db,
    feed,
    topics,
    write,
    chosen,
    textsOf,
    names: () => topics.store.getState().known.map(({ name }) => name),
    async choose(name: string) {
      topics.choose(name);
      while (chosen()?.feed.store.getState().hasOlder)
        await chosen()?.feed.loadOlder();
    },
    shown: () => textsOf(chosen()?.feed),
  };
}

test('a topic shows all of its messages, old ones too', async () => {
  const others = Array.from({ length: 600 }, (_, n) => `text ${n}`);
  const { id, db, topics, choose, shown, write } = await groupOf([
    '#trip one',
    '#food soup',
    '#Trip two',
    ...others,
    '#trip three',
  ]);
  topics.choose('trip');
  expect(shown()).toEqual(['#trip three']);
  await choose('trip');
  expect(shown()).toEqual(['#trip one', '#Trip two', '#trip three']);

  // From now on each text is read when it comes or changes.
  await db.runAsync(
    `UPDATE messages SET content = '#food two' WHERE content = '#Trip two'`,
  );
  await write('#food bread', '#trip four');
  await expect.poll(shown).toEqual(['#trip one', '#trip three', '#trip four']);
  await choose('FOOD');
  expect(shown()).toEqual(['#food soup', '#food two', '#food bread']);
  await db.runAsync('DELETE FROM messages WHERE conversation_id = ?', [id]);
  await choose('food');
  expect(shown()).toEqual([]);
});

test.each([
  ['comes late', false],
  ['replaces a damaged one', true],
])('a text whose key %s joins its topic then', async (_, isDamaged) => {
  const { id, db, choose, shown } = await groupOf(['#trip sealed', '#trip']);
  await app.sodium.ready;
  const key = app.sodium.randomBytes(32);
  const nonce = app.sodium.randomBytes(24);
  await db.runAsync(
    `UPDATE messages SET content = ?, encryption_version = 1, key_epoch = 1
     WHERE conversation_id = ? AND content = '#trip sealed'`,
    [app.sodium.aeadEncryptText('#trip sealed', '', nonce, key), id],
  );
  // One that doesn't open is as good as none.
  const place = { conversationId: id, epoch: 1 };
  if (isDamaged) await app.writeSessionKeys([{ ...place, stored: 'AAAA' }]);
  await choose('trip');
  expect(shown()).toEqual(['#trip']);
  const stored = app.sodium.toBase64(key);
  await app.writeSessionKeys([{ ...place, stored }]);
  app.chatsChanged([id]);
  await expect.poll(shown).toEqual(['#trip sealed', '#trip']);
});

test('what is sent goes into the chosen topic, or out of it where it takes no tag', async () => {
  const { id, topics, chosen, feed, shown, textsOf } = await groupOf(['hello']);
  topics.choose('trip');
  const send = (
    messageType: 'text' | 'image' | 'voice',
    words: string | null,
  ) =>
    topics.outgoing.show(
      app.newMessage({
        conversationId: id,
        senderId: 'amal',
        messageType,
        content: topics.tag(messageType, words),
      }),
    );
  send('text', 'water');
  send('image', null);
  expect(shown()).toEqual(['#trip water', '#trip']);
  send('voice', null);
  expect(chosen()).toBeNull();
  expect(textsOf(feed)).toEqual(['hello', '#trip water', '#trip', null]);
});

test('a removed topic stays away until somebody writes in it', async () => {
  const { topics, names, feed, write } = await groupOf(['#trip a', '#food b']);
  topics.follow();
  await expect.poll(names).toEqual(['food', 'trip']);
  await topics.remove('trip');
  await write('#work c');
  await feed.reload();
  await expect.poll(names).toEqual(['work', 'food']);
  await write('#trip d');
  await feed.reload();
  await expect.poll(names).toEqual(['trip', 'work', 'food']);
});
