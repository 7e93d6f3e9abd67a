import { expect, test } from 'vitest';

import { newPhone } from '../../../../test/phone';

const app = await newPhone('reader').start(async () => ({
  ...(await import('../../../database/client')),
  ...(await import('../../../database/dao/messageChangesDao')),
  ...(await import('../../../database/dao/messageRemovalDao')),
  ...(await import('../../../services/chatChanges')),
  ...(await import('../../../sync/chatWarmup')),
  ...(await import('../../../sync/openChatCache')),
  ...(await import('./messageFeed')),
}));

let chats = 0;
/** A feed on a chat whose messages say their number, from 1 on. */
async function chatOf(count: number) {
  const id = `chat ${(chats += 1)}`;
  let written = 0;
  async function write(more: number) {
    const db = await app.getDatabase();
    const numbers = Array.from({ length: more }, () => (written += 1));
    await db.runAsync(
      `INSERT INTO messages
         (id, client_message_id, conversation_id, sender_id, content, created_at)
       SELECT ?1 || value, 'c' || value, ?1, 'omar', value,
         strftime('%Y-%m-%dT%H:%M:%fZ', 1700000000 + value, 'unixepoch')
       FROM json_each(?2)`,
      [id, JSON.stringify(numbers)],
    );
  }
  await write(count);
  const feed = app.createMessageFeed(id);
  await feed.reload();
  const state = () => feed.store.getState();
  return {
    id,
    feed,
    write,
    state,
    /** The newest and the oldest that are shown, and how many there are. */
    shown: () => {
      const texts = state().messages.map(({ content }) => Number(content));
      expect(texts).toEqual([...texts].sort((a, b) => b - a));
      return [texts[0], texts.at(-1), texts.length];
    },
  };
}

test('reads back page by page, and keeps all of it through a reload', async () => {
  const short = await chatOf(25);
  expect(short.state().hasOlder).toBe(false);

  const { feed, state, shown, write } = await chatOf(500);
  expect(shown()).toEqual([500, 461, 40]);
  // A second call while a page loads does nothing.
  await Promise.all([feed.loadOlder(), feed.loadOlder()]);
  expect(shown()).toEqual([500, 421, 80]);
  while (state().hasOlder) await feed.loadOlder();
  expect(shown()).toEqual([500, 1, 500]);

  const former = state().messages;
  await feed.reload();
  expect(state().messages).toBe(former);
  await write(1);
  await Promise.all([feed.reload(), feed.loadOlder()]);
  expect(shown()).toEqual([501, 1, 501]);
  expect(state().messages[1]).toBe(former[0]);
});

test('a change far back is seen when it is named', async () => {
  const { id, feed, state } = await chatOf(450);
  while (state().hasOlder) await feed.loadOlder();
  await app.deleteMessageLocally(`${id}3`);
  await feed.reload(`${id}3`);
  expect(state().messages.map((message) => message.id)).not.toContain(`${id}3`);
  expect(state().messages).toHaveLength(449);
});

test('a moved chat comes and goes with its card, however far back it lies', async () => {
  const { id, feed, state } = await chatOf(450);
  while (state().hasOlder) await feed.loadOlder();
  await feed.reload();
  const db = await app.getDatabase();
  await db.runAsync(
    `INSERT INTO imported_messages (import_id, seq, conversation_id, sent_at)
     SELECT ?1 || 'c450', value, ?1, '2020' FROM json_each('[1, 2, 3]')`,
    [id],
  );
  await db.runAsync(
    `INSERT INTO history_imports VALUES (?1, ?1 || 'c450', ?1, '2026')`,
    [id],
  );
  await feed.reload();
  await feed.loadOlder();
  expect(state().messages).toHaveLength(453);
  await app.markMessageDeletedForEveryone(`${id}450`);
  await feed.reload();
  expect(state().messages).toHaveLength(450);
});

test('goes to any message, and from there back to the end', async () => {
  const { id, feed, state, shown, write } = await chatOf(1_000);
  expect(await feed.goTo({ messageId: `${id}100`, newer: 12 })).toBe(true);
  expect(state()).toMatchObject({ hasNewer: true, hasOlder: true, part: 1 });
  expect(shown()).toEqual([112, 33, 80]);
  // What arrives belongs to another part of the chat.
  await write(1);
  await feed.reload();
  expect(shown()[0]).toBe(112);

  await feed.loadNewer();
  await feed.loadOlder();
  expect(shown()).toEqual([122, 1, 122]);
  await feed.goToEnd();
  expect(shown()).toEqual([1_001, 962, 40]);
  expect(state()).toMatchObject({ hasNewer: false, part: 2 });

  await feed.goTo({ messageId: `${id}990`, newer: 20 });
  expect(state().hasNewer).toBe(false);
  expect(shown()[0]).toBe(1_001);
  expect(await feed.goTo({ messageId: 'nowhere', newer: 12 })).toBe(false);

  // As many as elsewhere, though only two are older.
  await feed.goTo({ messageId: `${id}3`, newer: 12 });
  expect(shown()).toEqual([25, 1, 25]);

  const place = { messageId: `${id}500`, newer: 3 };
  const { reload, store } = app.createMessageFeed(id, place);
  await reload();
  expect(store.getState().messages[0]?.content).toBe('503');
});

test('a flood of messages leaves no gap and moves nobody who reads back', async () => {
  const { feed, shown, state, write } = await chatOf(100);
  await write(90);
  await feed.reload();
  expect(shown()).toEqual([190, 151, 40]);

  await feed.loadOlder();
  feed.readsBack(true);
  await write(90);
  await feed.reload();
  expect(shown()).toEqual([190, 111, 80]);
  expect(state()).toMatchObject({ hasNewer: true, part: 0 });
  await feed.loadNewer();
  expect(shown()[0]).toBe(200);
});

test('whoever reads back is shown each message that comes', async () => {
  const { feed, shown, state, write } = await chatOf(300);
  await feed.loadOlder();
  feed.readsBack(true);
  for (const newest of [301, 302, 303]) {
    await write(1);
    await feed.reload();
    expect(shown()[0]).toBe(newest);
  }
  expect(state().hasNewer).toBe(false);
});

test('what is written shows at once, wherever the person is', async () => {
  const { id, feed, state, shown } = await chatOf(300);
  const [newest] = state().messages;
  if (!newest) throw new Error('The chat is empty');
  const written = {
    ...newest,
    id: 'new',
    clientMessageId: 'new',
    replyToMessageId: newest.id,
  };
  feed.show(written);
  expect(state().replyTargets.get(newest.id)).toBe(newest);
  await feed.reload();
  expect(state().replyTargets.get(newest.id)).toBe(newest);
  expect(state().messages.slice(0, 2)).toEqual([written, newest]);
  feed.takeBack('new');
  expect(state().messages[0]).toBe(newest);

  await feed.goTo({ messageId: `${id}50`, newer: 5 });
  feed.show(written);
  await feed.reload();
  expect(state().messages[0]).toEqual(written);
  feed.takeBack('new');
  expect(shown()[0]).toBe(300);
});

test('a chat opens as it was left, or as it has changed since', async () => {
  const { id, feed, state } = await chatOf(90);
  await feed.loadOlder();
  const again = app.createMessageFeed(id).store.getState();
  expect(again.messages).toEqual(state().messages.slice(0, 40));

  await app.setMessagePinned(id, `${id}7`, new Date().toISOString());
  app.chatsChanged([id]);
  const overtaken = app.prefetchChat(id);
  app.chatsChanged([id]);
  await overtaken;
  expect(app.getCachedChat(id)).toBeNull();
  await app.prefetchChat(id);
  expect(app.createMessageFeed(id).store.getState()).toMatchObject({
    pinned: { id: `${id}7` },
    isLoaded: true,
  });
});

test('a chat shows what comes while the list still reads it ahead', async () => {
  const { id, write } = await chatOf(90);
  app.chatsChanged([id]);
  const reading = app.prefetchChat(id);
  await write(1);
  app.chatsChanged([id]);
  const { store } = app.createMessageFeed(id);
  await reading;
  await expect.poll(() => store.getState().messages[0]?.content).toBe('91');
});
