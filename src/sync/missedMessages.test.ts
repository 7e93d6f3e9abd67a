import { afterAll, beforeEach, expect, test, vi } from 'vitest';

import { twoInChat } from '../../test/chatPhone';

const { amal, omar, chat } = await twoInChat({
  with: () => [
    import('../features/chat/sending/changeMessage'),
    import('../database/dao/reactionsDao'),
    import('./deleteConversation'),
    import('./liveEvents'),
    import('./missedMessages'),
    import('./reactions'),
  ],
});
// Nobody waits longer than need be.
const chance = vi.spyOn(Math, 'random').mockReturnValue(0);
afterAll(() => chance.mockRestore());

// What the start still fetches would bring along what a test hides.
await vi.waitUntil(() => omar.app.RealtimeManager.isInboxActive(), 20_000);
await omar.app.runFullSyncPass();

const react = (messageId: string, emoji: string) =>
  amal.app.toggleReaction(messageId, chat, amal.userId, emoji);

/** Counts how often the phone catches up, from now on. */
function countCatchUps(): () => number {
  let count = 0;
  omar.setFate((url) => {
    if (url.includes('list_read_marks')) count += 1;
    return 'arrives';
  });
  return () => count;
}

beforeEach(async () => {
  omar.setUnheard(null);
  await omar.app.catchUpAllConversations();
  await omar.app.clearConversationMessages(chat);
});

type Lost = { id: string; edit: () => Promise<unknown> };

test.each<[string, (lost: Lost) => Promise<unknown>, number]>([
  [
    'a push tells of it',
    ({ id }) =>
      omar.receivePush({
        kind: 'message',
        conversationId: chat,
        messageId: id,
      }),
    1,
  ],
  [
    'somebody reacts to it',
    ({ id }) => Promise.all(['👍', '🎉'].map((emoji) => react(id, emoji))),
    1,
  ],
  ['it is edited', ({ edit }) => edit(), 1],
  ['the phone looks by itself', () => omar.app.lookForMissed(), 0],
])(
  'what the server never announced is there once %s',
  async (_, giveAway, catchUps) => {
    const own = await omar.send(chat, 'Where are you?');
    const old = await amal.send(chat, 'At the harbor');
    await expect.poll(() => omar.texts(chat)).toHaveLength(2);
    const changed = (await amal.read(chat)).find(({ id }) => id === old);

    omar.setUnheard(new RegExp(`message_insert|receipt|${own}|${old}`));
    if (changed) await amal.app.editMessage(changed, 'At the harbour');
    await amal.open(chat);
    await amal.send(chat, 'Come, too');
    const id = await amal.send(chat, 'Are you comming?');
    const lost = (await amal.read(chat)).find((message) => message.id === id);
    const caughtUp = countCatchUps();
    await giveAway({
      id,
      edit: async () =>
        lost && amal.app.editMessage(lost, 'Are you comming? Yes?'),
    });

    await expect
      .poll(async () =>
        (await omar.read(chat))
          .slice(0, 3)
          .map(({ content, syncStatus }) => [content, syncStatus]),
      )
      .toEqual([
        ['Where are you?', 'read'],
        ['At the harbour', expect.anything()],
        ['Come, too', expect.anything()],
      ]);
    expect(await omar.texts(chat)).toHaveLength(4);
    expect(caughtUp()).toBe(catchUps);
  },
);

test.each<[string, () => Promise<unknown>]>([
  ['looks by itself', () => omar.app.lookForMissed()],
  ['comes to the front', () => omar.app.runFullSyncPass()],
  ['opens the chat', () => omar.app.catchUpConversationOnce(chat)],
])('a phone finds what became of reactions when it %s', async (_, look) => {
  const message = await amal.send(chat, 'Shall we?');
  await react(message, '👍');
  const shown = async () =>
    (await omar.app.getReactionsForMessages([message]))
      .get(message)
      ?.map(({ emoji }) => emoji);
  await expect.poll(shown).toEqual(['👍']);
  const stop = omar.app.watchChat(chat);

  omar.setUnheard(/reaction/);
  // As many as before, and then fewer.
  for (const [changes, left] of [
    [['👍', '🎉'], ['🎉']],
    [['🎉'], undefined],
  ] as const) {
    for (const emoji of changes) await react(message, emoji);
    await look();
    expect(await shown()).toEqual(left);
  }
  stop();
});

test('a look finds what was deleted', async () => {
  await amal.send(chat, 'Our secret');
  await expect.poll(() => omar.texts(chat)).toHaveLength(1);
  omar.setUnheard(/message_update/);
  const secret = (await amal.read(chat)).at(-1);
  if (secret) await amal.app.deleteForEveryone(secret);

  await omar.app.lookForMissed();
  expect(await omar.texts(chat)).toEqual([null]);
});

test('a message that was cleared away is no reason to catch up', async () => {
  const gone = await amal.send(chat, 'Long ago');
  await expect.poll(() => omar.texts(chat)).toEqual(['Long ago']);
  await omar.app.catchUpAllConversations();
  await omar.app.clearConversationMessages(chat);
  const caughtUp = countCatchUps();
  const asked = omar.holdAnswers(/messages\?select=id%2Cclient/);
  await react(gone, '👍');
  await expect.poll(asked.held).toBe(1);
  asked.release();

  omar.setUnheard(/message_insert/);
  await react(await amal.send(chat, 'Just now'), '👍');
  await expect.poll(() => omar.texts(chat)).toEqual(['Just now']);
  expect(caughtUp()).toBe(1);
});

test('while the server stays above its limit, phones ask ever less often', async () => {
  const { followMissed, noteNamed } = omar.app;
  const catchUp = vi.fn();
  // Nothing else is to name a message meanwhile.
  omar.setUnheard(/./);
  // It begins anew with whoever follows.
  followMissed(catchUp)();
  const stop = followMissed(catchUp);
  // Nobody can tell whether anything is missing.
  omar.setFate((url) =>
    /select=id%2Cclient/.test(url)
      ? new Response('{}', { status: 400 })
      : 'arrives',
  );
  const timer = vi.spyOn(globalThis, 'setTimeout');
  const pauses = [5, 5, 5, 5, 10, 20, 40, 40];
  for (const [index, seconds] of pauses.entries()) {
    timer.mockImplementationOnce((look) => setImmediate(look) as never);
    noteNamed('somewhere');
    expect(timer.mock.lastCall?.[1]).toBe(seconds * 1_000);
    await expect.poll(() => catchUp).toHaveBeenCalledTimes(index + 1);
  }
  stop();
  timer.mockRestore();
});
